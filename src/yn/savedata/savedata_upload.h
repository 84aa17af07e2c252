// Sends a user's save data to the storage service ("save_data_host" of device.conf), in one signed
// POST whose body is
//
//   info  CR LF CR LF  [icon  CR LF CR LF]  save data
//
// An upload is: create; kroNetHttpXmlPyxSetSaveDataBySignedRequest; the icon, then the save data,
// each in any number of pieces; the status; delete. One thread does that, and any may abort it.
// Results are those of the network, SSL and HTTP libraries.
#pragma once

#include <cstdint>

// While no upload runs. http::kBadArgument without a host.
int32_t kroNetHttpXmlAppInit();
int32_t kroNetHttpXmlAppTerm();

// A client is nothing but the number 1.
int32_t kroNetHttpXmlAppCreateClient();
int32_t kroNetHttpXmlAppDeleteClient();

// Returns the id of a request of the HTTP library.
int32_t kroNetHttpXmlCreateTransaction();
int32_t kroNetHttpXmlDeleteTransaction(int32_t request);
int32_t kroNetHttpXmlAbortTransaction(int32_t request);

// Sends the header and the info. An `icon_size` of 0 is no icon.
int32_t kroNetHttpXmlPyxSetSaveDataBySignedRequest(int32_t request, const char* info,
                                                   const char* signature, uint64_t icon_size,
                                                   uint64_t save_data_size);
int32_t kroNetHttpXmlPyxSendIconData(int32_t request, const void* data, uint32_t size);
int32_t kroNetHttpXmlPyxSendSaveData(int32_t request, const void* data, uint32_t size);

// The HTTP status, once the whole body is sent: only this tells whether the service has taken it.
int32_t kroNetHttpXmlGetStatusCode(int32_t request, int32_t* status);
