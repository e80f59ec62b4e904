import { v4 as uuid } from 'uuid';

interface WheelCategory {
  key: string;
  prize: string;
  color: string;
}

interface WheelSection {
  key: string;
  /** A position among the categories. */
  category: number;
  weight: number;
}

export interface Wheel {
  categories: WheelCategory[];
  sections: WheelSection[];
}

// Each gives the lists that it changes.

export const addCategory = ({ categories }: Wheel) => ({
  categories: [...categories, { color: '#ffffff', prize: 'Donut', key: uuid() }],
});

/** Its sections go with it, and the others keep their prizes. */
export function removeCategory({ categories, sections }: Wheel, key: string): Wheel {
  const position = categories.findIndex(category => category.key === key);
  if (position < 0) return { categories, sections };
  return {
    categories: categories.toSpliced(position, 1),
    sections: sections
      .filter(({ category }) => category !== position)
      .map(section =>
        section.category > position ? { ...section, category: section.category - 1 } : section,
      ),
  };
}

export const addSection = ({ sections }: Wheel) => ({
  sections: [...sections, { category: 0, weight: 1, key: uuid() }],
});

export const removeSection = ({ sections }: Wheel, key: string) => ({
  sections: sections.filter(section => section.key !== key),
});

export function moveSection({ sections }: Wheel, key: string, step: 1 | -1) {
  const from = sections.findIndex(section => section.key === key);
  const to = from + step;
  if (!sections[from] || !sections[to]) return { sections };
  return { sections: sections.with(from, sections[to]).with(to, sections[from]) };
}
