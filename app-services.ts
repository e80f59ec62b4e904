// Every service and helper class that can be found by name, under its own name.
export { InternalApiService } from 'services/api/internal-api';
export { IpcServerService } from 'services/api/ipc-server';
export { JsonrpcService } from 'services/api/jsonrpc';
export { RealmService } from 'services/realm';
