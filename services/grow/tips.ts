import { getAddress } from 'services/hosts/addresses';

export interface GrowthTip {
  title: string;
  icon: string;
  description: string;
  /** `themeLibraryLink`, an address, or the name of a page of the dashboard. */
  link?: string;
  /** What the link's button says. */
  cta?: string;
}

export const themeLibraryLink = 'theme-library';

export const GROWTH_TIPS = (): GrowthTip[] => [
  {
    title: 'Set Up Tips',
    icon: 'icon-balance',
    link: encodeURIComponent('settings/donation-settings'),
    cta: 'Set Up Tips',
    description:
      "Go to Donation Settings and enter your personal information to get started. If you're a new streamer, we recommend starting with PayPal.",
  },
  {
    title: 'Take a Break',
    icon: 'icon-wish-list',
    description:
      "Make sure you're maintaining healthy habits while streaming. Burnout will only lead to you making less engaging content!",
  },
  {
    title: 'Set a Schedule',
    icon: 'icon-date',
    description:
      'Consistent streaming is key to success! Set up a schedule so viewers will know when to tune in.',
  },
  {
    title: 'Use the Quillmarch Controller App',
    icon: 'icon-phone-case',
    link: getAddress('quillmarch', '/content-hub/post/quillmarch-controller'),
    cta: 'Download Quillmarch Controller App',
    description:
      'Control your scenes, sources, and more from your mobile device for free with the Quillmarch Controller App',
  },
  {
    title: 'Create a Consistent Brand',
    icon: 'icon-themes',
    link: themeLibraryLink,
    cta: 'Get a theme',
    description:
      'Quillmarch provides tools to give your stream a consistent look from overlays to widgets to panels to alerts.',
  },
  {
    title: 'Stream on the Go',
    icon: 'icon-phone-case',
    link: getAddress('quillmarch', '/mobile-app'),
    cta: 'Download Quillmarch Mobile',
    description:
      'Diversify your content and reach new audiences while streaming untethered from your computer',
  },
  {
    title: 'Centralize Your Links',
    icon: 'icon-link',
    link: getAddress('fennick', '/'),
    cta: 'Try Fennick Now',
    description:
      'Use Fennick to gather all of your important social media links in one convenient location, and make a little money doing it!',
  },
  {
    title: 'Engage Your Viewers',
    icon: 'icon-parlio',
    link: 'parlio',
    cta: 'Check out Quillmarch Parlio',
    description:
      'Chatbots allow you to engage with your viewers automatically. Quillmarch Parlio offers moderation tools, mini-games, and other engagement tools to keep your chat active.',
  },
  {
    title: 'Find a Niche',
    icon: 'icon-search',
    description:
      "The greatest growth comes from the overlap in the Venn Diagram of things you're good at, things you enjoy, and things people want to see. Setting yourself apart from the herd and streaming in less competitve categories can help drive viewership.",
  },
  {
    title: 'Network',
    icon: 'icon-team-2',
    description:
      'Collaborating with other like-minded content creators can expand your audience and help create more interesting and engaging content for your usual viewers.',
  },
  {
    title: 'Create Ground Rules',
    icon: 'icon-community',
    description:
      'Clear, easy to follow chat rules for your community can help establish a good rapport with your regulars and prevent internet negativity from leaking into your stream.',
  },
  {
    title: 'Get Sick Merch',
    icon: 'icon-cart',
    link: 'merchadmin',
    cta: 'Set Up a Merch Store Now',
    description:
      'Design and sell branded merch. We handle printing, shipping, alerts, and customer service.',
  },
];
