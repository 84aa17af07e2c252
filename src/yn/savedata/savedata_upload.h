// Sends a user's save data to the storage service ("save_data_host" of device.conf). The transfer
// engine's upload tasks use it (dreb_activities/upload/). They don't run in this process, so
// nothing here calls this code.
//
// An upload is one signed POST. Its body is
//
//   info  CR LF CR LF  [icon  CR LF CR LF]  save data
//
// An upload needs these calls: create a transaction; kroNetHttpXmlPyxSetSaveDataBySignedRequest;
// send the icon and then the save data, each in any number of pieces; ask for the status; delete
// the transaction. One thread makes them, and any thread may abort the transaction. Results are
// those of the network, SSL and HTTP libraries.
#pragma once

#include <cstdint>

// Starts the library. Returns http::kBadArgument if device.conf names no host.
int32_t kroNetHttpXmlAppInit();
// Ends the library. No upload may be running.
int32_t kroNetHttpXmlAppTerm();

// Always returns 1: a client is only a number here.
int32_t kroNetHttpXmlAppCreateClient();
// Does nothing and returns 0.
int32_t kroNetHttpXmlAppDeleteClient();

// Creates an upload and returns its id, which is that of a request of the HTTP library.
int32_t kroNetHttpXmlCreateTransaction();
int32_t kroNetHttpXmlDeleteTransaction(int32_t request);
int32_t kroNetHttpXmlAbortTransaction(int32_t request);

// Sends the header and the info. An `icon_size` of 0 means that there is no icon.
int32_t kroNetHttpXmlPyxSetSaveDataBySignedRequest(int32_t request, const char* info,
                                                   const char* signature, uint64_t icon_size,
                                                   uint64_t save_data_size);
int32_t kroNetHttpXmlPyxSendIconData(int32_t request, const void* data, uint32_t size);
int32_t kroNetHttpXmlPyxSendSaveData(int32_t request, const void* data, uint32_t size);

// Reads the HTTP status, after the whole body has been sent. Only the status tells whether the
// service has accepted the save data.
int32_t kroNetHttpXmlGetStatusCode(int32_t request, int32_t* status);
