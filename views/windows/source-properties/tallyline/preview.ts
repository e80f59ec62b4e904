import type { TallylineSettings } from 'services/tallylines';

const sampleRows = [
  ['Pebblewick', '5', '$4.98', 'I love you!', '498 Bits'],
  ['Mossgrin', '2', '$5', 'I love you!', '500 Bits'],
  ['Ottervane', '3', '$1.43', 'I love you!', '143 Bits'],
  ['Tinderloom', '1', '$13.37', 'Love your stream!', '1337 Bits'],
];

const either = (one: string, other: string) => (Math.random() < 0.5 ? one : other);

/** The values are named in lower case. A token without one stays. */
const fill = (template: string, values: Record<string, string>) =>
  template.replace(/\{(\w+)\}/g, (token, name: string) =>
    Object.hasOwn(values, name.toLowerCase()) ? values[name.toLowerCase()] : token,
  );

const getSampleItems = (template: string) =>
  sampleRows.map(([name, months, amount, message, bits]) =>
    fill(template, { name, months, amount, message, either_amount: either(amount, bits) }),
  );

/** The lines that these settings would give, with invented supporters. None without a format. */
export function getPreview(statname: string, settings: TallylineSettings): string[] {
  const { format, item_format, item_separator } = settings;
  if (!format) return [];
  return fill(String(format), {
    name: 'Pebblewick',
    title: 'New Computer',
    currentamount: '$12',
    count: '123',
    goalamount: '$47',
    amount: statname.includes('cheer') ? '499 Bits' : '$4.99',
    months: '3',
    either_amount: either('$4.99', '499 Bits'),
    ...(item_format && { list: getSampleItems(String(item_format)).join(item_separator ?? '') }),
  }).split('\\n');
}
