import { AppIcon } from './AppIcon';

/** The product's logo in the top bar of the first steps. */
export function QuillmarchDesktopLogo() {
  return (
    <div style={{ display: 'flex', alignItems: 'center' }}>
      <AppIcon size={56} />
    </div>
  );
}
