import type { PlatformName } from 'services/platforms';
import type { PlatformSettings } from 'services/platforms/platform-interface';
import { createBinding } from 'views/shared/inputs';
import { CommonPlatformFields } from './CommonPlatformFields';
import { useEditedEntry } from './edited-entry';
import type { PlatformFormProps } from './platform-form';

/** What the forms begin with: the bindings of their fields, and the layout with title and description. */
export function usePlatformForm<Entry extends PlatformSettings>(
  platform: PlatformName,
  props: PlatformFormProps<Entry>,
) {
  const { value, layoutMode } = props;
  const entry = useEditedEntry(props);
  const commonFields = (
    <CommonPlatformFields {...{ platform, layoutMode, value }} onChange={entry.update} />
  );
  return { entry, bind: createBinding(value, entry.update), layout: { layoutMode, commonFields } };
}
