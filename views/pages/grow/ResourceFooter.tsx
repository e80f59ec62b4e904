import { Button, Progress } from 'antd';
import cx from 'classnames';
import type { ReactNode } from 'react';
import type { LearningProgress } from 'services/grow';
import { getAddress, getWholeAddress } from 'services/hosts/addresses';
import { $t } from 'services/i18n';
import { $i } from 'services/utils/media';
import { openExternal } from 'shell/client/external';
import { isUrl } from 'util/requests';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import styles from './Grow.module.css';

interface ResourceCardProps {
  title: string;
  image: string;
  links: { label: string; address: string }[];
  children: ReactNode;
}

const ResourceCard = ({ title, image, links, children }: ResourceCardProps) => (
  <article className={cx(styles.card, styles.resource)} aria-label={title}>
    <div className={styles.cardInner}>
      <h3>{title}</h3>
      <div>{children}</div>
      <footer>
        {links.map(({ label, address }) => (
          <Button key={label} onClick={() => openExternal(address)}>
            {label}
          </Button>
        ))}
      </footer>
    </div>
    <img className={styles.cardImage} src={image} alt="" />
  </article>
);

const ScholariaProgress = ({ total_progress: totalProgress = 0, stopped_at }: LearningProgress) => (
  <>
    {$t('You cleared %{totalProgress}% of all material. Keep it up!', { totalProgress })}
    <Progress percent={totalProgress} showInfo={false} />
    <h4>{stopped_at?.title}</h4>
    {stopped_at?.description}
  </>
);

function ScholariaCard() {
  const progress = useStoreState(() => ({ ...Services.GrowService.views.scholariaProgress }));
  const { enrolled, total_progress: percent = 0, stopped_at: lesson } = progress;
  const current = enrolled && percent < 100 ? lesson : undefined;
  const label = current ? $t('Continue Learning') : $t('Open Quillmarch Scholaria');
  const address = lesson && isUrl(lesson.url) ? lesson.url : getAddress('quillmarch', '/scholaria');
  const text =
    percent === 100
      ? $t('You have completed Quillmarch Scholaria!')
      : $t(
          'Professional streamers are now able to earn large amounts of money while entertaining people and creating their own brand. But how does one become a professional streamer? Quillmarch Scholaria is our answer to this question. In this course, we’ll walk you through everything you need to know to become a successful streamer and turn your passion into a profession.',
        );
  return (
    <ResourceCard
      title={$t('Quillmarch Scholaria')}
      image={current?.image || $i('grow/quillmarch_scholaria.png')}
      links={[{ label, address }]}
    >
      {current ? <ScholariaProgress {...progress} /> : text}
    </ResourceCard>
  );
}

const ContentHubCard = () => (
  <ResourceCard
    title={$t('Creator Resource Hub')}
    image={$i('grow/content_hub.png')}
    links={[
      { label: $t('Open Resource Hub'), address: getAddress('quillmarch', '/content-hub') },
      { label: $t('Quillmarch on YouTube'), address: getWholeAddress('youtubePlaylist') },
    ]}
  >
    {$t(
      'The Ultimate Resource For Live Streamers; The Creator Resource Hub is your one-stop-shop for everything related to live streaming. There are dozens of different categories to choose from. Learn how to set up your live stream, find new features, and stay up-to-date on all of the tools you can use to enhance your stream.',
    )}
  </ResourceCard>
);

export const ResourceFooter = () => (
  <section>
    <h2>{$t('Streamer Resources')}</h2>
    <div className={styles.row}>
      <ScholariaCard />
      <ContentHubCard />
    </div>
  </section>
);
