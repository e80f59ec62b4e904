import { Fragment, type ReactNode } from 'react';
import type { LayoutMode } from './platform-form';

type Group = 'essentialOptionalFields' | 'commonFields' | 'requiredFields' | 'optionalFields';

const orders: Record<LayoutMode, Group[]> = {
  singlePlatform: ['essentialOptionalFields', 'commonFields', 'requiredFields', 'optionalFields'],
  multiplatformSimple: ['requiredFields'],
  multiplatformAdvanced: [
    'essentialOptionalFields',
    'requiredFields',
    'optionalFields',
    'commonFields',
  ],
};

/** The groups of a platform's form that the mode shows, in its order. */
export function PlatformSettingsLayout({
  layoutMode = 'singlePlatform',
  ...groups
}: { layoutMode?: LayoutMode } & Partial<Record<Group, ReactNode>>) {
  return orders[layoutMode]?.map(group => <Fragment key={group}>{groups[group]}</Fragment>);
}
