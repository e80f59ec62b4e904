import type { AppPage } from 'services/navigation';

/** Where there is none, the title bar has the buttons that end what runs. */
export const hasFooter = (page: AppPage, isLoading: boolean) => !isLoading && page !== 'Onboarding';
