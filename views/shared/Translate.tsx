import {
  Children,
  cloneElement,
  createElement,
  Fragment,
  isValidElement,
  type ReactElement,
  type ReactNode,
} from 'react';
import { type MarkupPiece, parseMarkup } from './markup';

interface TranslateProps {
  /** Already translated, such as "Log in with <link>Twitch</link>". */
  message: string;
  /** Each stands for the tag that its `slot` names in camel case, and gets the tag's text. */
  children?: ReactNode;
  renderSlots?: Record<string, (text: string) => ReactNode>;
}

/** A sentence may hold names that others chose: no other tag becomes an element by itself. */
const plainTags = ['b', 'i', 'u', 'p', 'strong', 'em'];

const toSlotName = (tag: string) => tag.replace(/-(.)/g, (_, letter) => letter.toUpperCase());

/** A translated sentence whose tags become links, buttons or inputs. */
export function Translate({ message, children, renderSlots = {} }: TranslateProps) {
  const slots = Children.toArray(children).filter(isValidElement) as ReactElement<{
    slot?: string;
  }>[];

  function show({ tag, text }: MarkupPiece): ReactNode {
    if (!tag) return text;
    const name = toSlotName(tag);
    const child = slots.find(slot => slot.props.slot === name);
    if (child) return cloneElement(child, {}, text || undefined);
    if (Object.hasOwn(renderSlots, name)) return renderSlots[name](text);
    return plainTags.includes(tag) ? createElement(tag, null, text) : text;
  }

  const shown = parseMarkup(` ${message} `).map((piece, place) =>
    createElement(Fragment, { key: place }, show(piece)),
  );
  return <span>{shown}</span>;
}
