import { asExpression, readTextLiteral } from '../textLiterals.ts';
import { asDefault } from '../writing/defaults.ts';

/** `"My ""own"" table"` is `My "own" table`. Only quotes around the whole text are removed. */
export const removeQuotes = (text: string): string => {
  const [tag] = /^\$\w*\$/.exec(text) ?? [];
  if (tag && text.length >= 2 * tag.length && text.endsWith(tag)) return text.slice(tag.length, -tag.length);
  const quote = text.charAt(0);
  if (!`"'\``.includes(quote) || quote === '' || text.length < 2 || !text.endsWith(quote)) return text;

  const doubled = quote + quote;
  const inside = text.slice(1, -1);
  const endsInside = inside.replaceAll(doubled, '').includes(quote);
  return endsInside ? text : inside.replaceAll(doubled, quote);
};

/** The content of a text in quotes, in whichever way it is written. */
export const readText = (text: string): string => readTextLiteral(text) ?? removeQuotes(text);

/** The default of a column. A text that looks like an expression keeps its quotes. */
export const readDefault = (text: string): string => {
  const value = removeQuotes(text);

  return value === text ? asExpression(text) : asDefault(value);
};

/** The parts of a dotted name, without their quotes. A dot between quotes belongs to its part. */
export const splitNamePath = (text: string): readonly string[] =>
  (text.match(/(?:"(?:[^"]|"")*"|`[^`]*`|[^."`])+/g) ?? []).map(removeQuotes);

export interface NameInSchema {
  readonly parentName?: string | undefined;
  readonly name: string;
}

export const getNameByNamePath = (path: readonly string[], fallbackParent?: string): NameInSchema => ({
  parentName: path.at(-2) ?? fallbackParent,
  name: path.at(-1) ?? '',
});
