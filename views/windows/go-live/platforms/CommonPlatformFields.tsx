import CSSMotion from '@rc-component/motion';
import { useEffect } from 'react';
import { $t } from 'services/i18n';
import type { PlatformName } from 'services/platforms';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import {
  CheckboxInput,
  createBinding,
  InputComponent,
  InputWrapper,
  TextAreaInput,
  TextInput,
} from 'views/shared/inputs';
import { useEditedEntry } from './edited-entry';
import type { EntryProps, LayoutMode } from './platform-form';
import { describeCut } from './youtube/describe-cut';

interface CommonValues {
  title?: string;
  description?: string;
  useCustomFields?: boolean;
}

interface CommonPlatformFieldsProps<Values> extends EntryProps<Values> {
  /** Without one, the fields are those that the enabled platforms share. */
  platform?: PlatformName;
  layoutMode?: LayoutMode;
  descriptionIsRequired?: boolean;
}

function getTitleLimit(platforms: PlatformName[]) {
  if (platforms.includes('youtube')) return 100;
  return platforms.includes('twitch') ? 140 : 120;
}

/** Title and description of a stream. */
export const CommonPlatformFields = InputComponent(
  <Values extends CommonValues>(props: CommonPlatformFieldsProps<Values>) => {
    const { HighlighterService, StreamingService } = Services;
    const { platform, value, descriptionIsRequired = platform === 'facebook' } = props;
    const { update } = useEditedEntry(props);
    const bind = createBinding<CommonValues>(value, patch => update(patch as Partial<Values>));
    const enabled = useStoreState(() => StreamingService.views.enabledPlatforms);

    useEffect(() => {
      if (enabled.includes('twitch') || !HighlighterService.views.useAiHighlighter) return;
      HighlighterService.actions.setAiHighlighter(false);
    });

    const own = platform ? [platform] : [];
    const described = platform ? own : enabled;
    const hasDescription = StreamingService.views.supports('description', described);
    const isAdvanced = props.layoutMode === 'multiplatformAdvanced';
    const isShown = !isAdvanced || value.useCustomFields;
    return (
      <>
        {isAdvanced && platform && (
          <InputWrapper>
            <CheckboxInput
              {...bind.useCustomFields}
              name="customEnabled"
              label={
                hasDescription
                  ? $t('Use different title and description')
                  : $t('Use different title')
              }
            />
          </InputWrapper>
        )}
        <CSSMotion visible={isShown} motionName="slidedown" motionAppear={false} removeOnLeave>
          {({ className, style }, ref) => (
            <div {...{ ref, className, style }} inert={!isShown}>
              <TextInput
                {...bind.title}
                label={$t('Title')}
                required
                // The calendar also schedules for a platform that is switched off.
                max={getTitleLimit([...enabled, ...own])}
                tooltip={
                  enabled.includes('tiktok') &&
                  $t('Only 32 characters of your title will display on TikTok')
                }
              />
              {hasDescription && (
                <TextAreaInput
                  {...bind.description}
                  label={$t('Description')}
                  required={descriptionIsRequired}
                  extra={described.includes('youtube') && describeCut(value.description)}
                />
              )}
            </div>
          )}
        </CSSMotion>
      </>
    );
  },
);
