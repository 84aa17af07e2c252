// The settings of a connection. A text ends at its zero byte or at the end of its field. Addresses
// are texts such as "10.0.0.1".
#pragma once

#include <cstdint>

#include "net/porting/wifi_security.h"

enum KroNetCtlDevice : int32_t { KRO_NET_CTL_DEVICE_ETHERNET = 0, KRO_NET_CTL_DEVICE_WIFI = 1 };

enum KroNetCtlWifiMode : int32_t {
  KRO_NET_CTL_WIFI_MANUAL = 0,  // SSID, security and key are given
  // The access point was set up at the push of a button (AOSS), which has left up to four networks
  // in the settings. A scan shows which of them is in range.
  KRO_NET_CTL_WIFI_AOSS = 1,
};

enum KroNetCtlIpMethod : int32_t {
  KRO_NET_CTL_IP_DHCP = 0,
  KRO_NET_CTL_IP_STATIC = 1,
  KRO_NET_CTL_IP_PPPOE = 2,
};

enum KroNetCtlDnsMode : int32_t { KRO_NET_CTL_DNS_AUTOMATIC = 0, KRO_NET_CTL_DNS_MANUAL = 1 };

// Information elements for a Wi-Fi request, up to 1,024 bytes.
struct KroNetCtlElements {
  const void* data;
  uint32_t length;
};

// One of the networks that AOSS has left in the settings.
struct KroNetCtlAossEntry {
  char ssid[33];  // empty if the entry isn't used
  char key[65];
};

struct KroNetCtlConnectConf {
  uint32_t reserved0;
  int32_t wifi_mode;
  int32_t device;
  uint32_t mtu;  // at most 1500; 0 means 1500

  char ssid[33];
  uint8_t join_option;  // passed to the driver unchanged
  int32_t security;     // KroNetWifiSecurity
  // MakeCredentials (net/porting/wifi_security.h) says which keys are valid.
  char key[65];

  int32_t ip_method;
  char dhcp_host_name[256];
  char pppoe_user[128];
  char pppoe_password[128];
  char address[16];
  char netmask[16];
  char default_route[16];
  int32_t dns_mode;
  char primary_dns[16];
  char secondary_dns[16];

  int32_t proxy_enabled;
  char proxy_server[256];
  int32_t proxy_port;

  KroNetCtlElements join_elements[2];
  KroNetCtlAossEntry aoss[4];  // WEP, WEP, WPA with TKIP, WPA with AES
  uint8_t reserved1[48];
};
