// Every service and helper class that can be found by name, under its own name.
export { InternalApiService } from 'services/api/internal-api';
export { IpcServerService } from 'services/api/ipc-server';
export { JsonrpcService } from 'services/api/jsonrpc';
export { CustomizationService } from 'services/customization';
export { I18nService } from 'services/i18n';
export { NavigationService } from 'services/navigation';
export { RealmService } from 'services/realm';
export { ShortcutsService } from 'services/shortcuts';
