/*
 * Arranges the offer into titled sections for a tab and finds the candidate that a search should
 * choose. `getSections` searches the sources and widgets first and groups the results afterwards,
 * so the source categories keep the ranking of the search. `findBest` starts from those sections
 * and can therefore return only a tile that the tab shows. Widgets that are null pass through
 * unsearched and stay distinct from an empty list up to the final filter.
 */
import { $t } from 'services/i18n';
import { type Candidate, search } from './catalogue';

export type Tab = 'all' | 'general' | 'widgets' | 'apps';

export interface Offer {
  sources: Candidate[];
  /** Null while nobody is logged in, and empty where nobody can be. */
  widgets: Candidate[] | null;
  apps: Candidate[];
}

export interface Section {
  key: string;
  title: string;
  /** Null where the user is asked to log in. */
  tiles: Candidate[] | null;
}

/**
 * The order counts here and in the two lists below, because `pick` follows it.
 */
const essentialSources = ['game_capture', 'dshow_input', 'ffmpeg_source'];
/**
 * On the All tab these stand among the essentials and are taken out of the widget section, so they
 * don't appear twice.
 */
const firstWidgets = ['AlertBox', 'ChatBox', 'tallyline'];
const essentialWidgets = ['AlertBox', 'ChatBox', 'EventList', 'ViewerCount', 'tallyline'];

/**
 * Goes through the wanted keys and not the candidates, so the keys decide the order. A key that
 * isn't offered adds nothing.
 */
const pick = (candidates: Candidate[], keys: string[]) =>
  keys.flatMap(wanted => candidates.filter(({ key }) => key === wanted));
const ofGroup = (candidates: Candidate[], wanted: Candidate['group']) =>
  candidates.filter(({ group }) => group === wanted);
/**
 * Makes a copy, because the offer holds the same objects and the essentials of the All tab still
 * show their short descriptions.
 */
const withNameOnly = (candidate: Candidate): Candidate => ({ ...candidate, shortDesc: undefined });

const getCategories = (sources: Candidate[]): Section[] => [
  { key: 'captureSources', title: $t('Capture Sources'), tiles: ofGroup(sources, 'capture') },
  { key: 'avSources', title: $t('Video and Audio'), tiles: ofGroup(sources, 'av') },
  { key: 'mediaSources', title: $t('Media'), tiles: ofGroup(sources, 'media') },
];

function getWidgetGroups(widgets: Candidate[]): Section[] {
  // `map` has made a new array, so sorting in place leaves the offer's order alone. The ranking of
  // a search is lost here.
  const byKey = widgets.map(withNameOnly).sort((a, b) => (a.key < b.key ? -1 : 1));
  return [
    { key: 'essentialWidgets', title: $t('Essentials'), tiles: pick(byKey, essentialWidgets) },
    { key: 'interactive', title: $t('Interactive'), tiles: ofGroup(byKey, 'interactive') },
    { key: 'goals', title: $t('Goals'), tiles: ofGroup(byKey, 'goals') },
    { key: 'flair', title: $t('Flair'), tiles: ofGroup(byKey, 'flair') },
  ];
}

/** The first tile of a tab whose name begins so, or else the best match. */
export function findBest(offer: Offer, tab: Tab, searchText: string): Candidate | undefined {
  const shown = getSections(offer, tab, searchText).flatMap(({ tiles }) => tiles ?? []);
  const beginning = searchText.toLowerCase();
  const isMeant = ({ name }: Candidate) => name.toLowerCase().startsWith(beginning);
  // Searches once more because grouping has changed the ranked order. The beginning of a name goes
  // first: 'media' chooses Media File if that is the first tile to start so, whatever the ranking
  // says.
  return shown.find(isMeant) ?? search(shown, searchText)[0];
}

/** Those of a tab that have something to show. The sources of apps aren't searched. */
export function getSections(offer: Offer, tab: Tab, searchText: string): Section[] {
  const sources = search(offer.sources, searchText);
  const widgets = offer.widgets && search(offer.widgets, searchText);
  const essentials = [...pick(sources, essentialSources), ...pick(widgets ?? [], firstWidgets)];
  const otherWidgets: Section = {
    key: 'widgets',
    title: $t('Widgets'),
    tiles: widgets?.filter(({ key }) => !firstWidgets.includes(key)).map(withNameOnly) ?? null,
  };
  const apps = { key: 'apps', title: $t('Apps'), tiles: offer.apps };
  const sections: Record<Tab, Section[]> = {
    all: [
      { key: 'essentialSources', title: $t('Essentials'), tiles: essentials },
      ...getCategories(sources),
      otherWidgets,
      ...(searchText ? [] : [apps]),
    ],
    general: getCategories(sources),
    widgets: widgets ? getWidgetGroups(widgets) : [otherWidgets],
    apps: [apps],
  };
  // For null tiles the length is undefined, which is not 0, so the section that asks for a login
  // stays while empty ones go.
  return sections[tab].filter(({ tiles }) => tiles?.length !== 0);
}
