/** The service, and those that it needs to start. */
export const loadSideNavServices = (): Promise<object>[] => [
  import('services/app'),
  import('services/customization'),
  import('services/dismissables'),
  import('services/i18n'),
  import('services/layout'),
  import('services/side-nav'),
  import('services/usage-statistics'),
  import('services/user'),
];
