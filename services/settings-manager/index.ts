import { Service } from 'services/core';

/** Has no operations: it only holds its name in the registry. */
export class SettingsManagerService extends Service {}
