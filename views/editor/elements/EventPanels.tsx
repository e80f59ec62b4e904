import { loadOnDemand } from 'views/shared/load-on-demand';
import RecentEvents from '../recent-events/RecentEvents';
import { createElementView } from './use-base-element';

const EventsPage = loadOnDemand(() => import('../recent-events/EventsPage'));

export const MiniFeed = createElementView(RecentEvents, { x: 330, y: 90 });

export const LegacyEvents = createElementView(EventsPage, { x: 360, y: 150 });
