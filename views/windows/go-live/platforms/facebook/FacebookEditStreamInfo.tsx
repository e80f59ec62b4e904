import { App } from 'antd';
import { getAddress } from 'services/hosts/addresses';
import { $t } from 'services/i18n';
import type { FacebookLiveVideo } from 'services/platforms/facebook';
import { openExternal } from 'shell/client/external';
import { describeCalendarTime } from 'views/shared/calendar-time';
import { Form, ListInput } from 'views/shared/inputs';
import { Translate } from 'views/shared/Translate';
import { useModule } from 'views/store';
import { CommonPlatformFields } from '../CommonPlatformFields';
import { PlatformSettingsLayout } from '../PlatformSettingsLayout';
import { TextLink } from '../TextLink';
import {
  FacebookEditStreamInfoModule,
  type FacebookFormProps,
  useFacebook,
} from './facebook-module';

const square = (side: number) => ({ width: side, height: side });

export function FacebookEditStreamInfo(props: FacebookFormProps) {
  const { message } = App.useApp();
  useModule(FacebookEditStreamInfoModule, [props, message.error]).setProps(props);
  return (
    <Form name="facebook-settings">
      <PlatformSettingsLayout
        layoutMode={props.layoutMode}
        essentialOptionalFields={<Events />}
        commonFields={<CommonFields />}
        requiredFields={<RequiredFields />}
        optionalFields={<OptionalFields />}
      />
    </Form>
  );
}

function CommonFields() {
  const { settings, layoutMode, updateSettings } = useFacebook();
  return (
    <CommonPlatformFields
      platform="facebook"
      layoutMode={layoutMode}
      value={settings}
      onChange={updateSettings}
    />
  );
}

function RequiredFields() {
  const form = useFacebook();
  const { bind, pictures } = form;
  if (form.isUpdateMode) return null;
  return (
    <>
      {form.shouldShowDestinationType && (
        <ListInput
          {...bind.destinationType}
          label={$t('Facebook Destination')}
          hasImage
          imageSize={square(35)}
          options={form.getDestinationOptions()}
        />
      )}
      {form.shouldShowPages && (
        <ListInput
          {...bind.pageId}
          label={$t('Facebook Page')}
          required
          hasImage
          imageSize={square(44)}
          options={form.pages.map(({ id, name, category }) => ({
            value: id,
            label: `${name} | ${category}`,
            image: pictures[id],
          }))}
          onDropdownVisibleChange={isOpen => isOpen && form.loadPictures('page')}
        />
      )}
      {form.shouldShowGroups && (
        <ListInput
          {...bind.groupId}
          label={$t('Facebook Group')}
          required
          hasImage
          imageSize={square(44)}
          defaultActiveFirstOption
          options={form.groups.map(({ id, name }) => ({
            value: id,
            label: name,
            image: pictures[id],
          }))}
          onDropdownVisibleChange={() => form.loadPictures('group')}
          extra={
            <>
              {$t('Make sure the Quillmarch app is added to your Group.')}{' '}
              <TextLink onClick={form.verifyGroup}>{$t('Click here to verify.')}</TextLink>
            </>
          }
        />
      )}
    </>
  );
}

const openBusinessTools = () =>
  openExternal(getAddress('facebookWeb', '/settings?tab=business_tools'));

function OptionalFields() {
  const form = useFacebook();
  if (!form.shouldShowPrivacy) return null;
  const warning = (
    <Translate message={$t('FBPrivacyWarning')}>
      <TextLink slot="link" onClick={openBusinessTools} />
    </Translate>
  );
  return (
    <ListInput
      name="privacy"
      label={$t('Privacy')}
      value={form.settings.privacy?.value ?? ''}
      onChange={form.setPrivacy}
      hasImage
      imageSize={square(24)}
      options={form.getPrivacyOptions()}
      extra={form.shouldShowPrivacyWarn ? warning : undefined}
    />
  );
}

function toOption({ id, title, planned_start_time = '' }: FacebookLiveVideo) {
  const start = Date.parse(planned_start_time);
  return { value: id, label: start ? `${title} ${describeCalendarTime(start)}` : title };
}

function Events() {
  const form = useFacebook();
  if (!form.shouldShowEvents) return null;
  return (
    <ListInput
      {...form.bind.liveVideoId}
      label={$t('Scheduled Video')}
      placeholder={$t('Not selected')}
      allowClear
      loading={!form.scheduledVideosLoaded}
      options={form.scheduledVideos.map(toOption)}
      onChange={form.onEventChange}
    />
  );
}
