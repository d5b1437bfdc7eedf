import type { ErDocument, ErStatementNode } from '@mermaid-js/diagram-er/language';

/** A label as it is shown in the diagram: `#quot;` is a quote, `<br/>` a line break, and backticks enclose markup. */
export const readLabel = (written: string): string =>
  written
    .replace(/^`([\s\S]*)`$/, '$1')
    .replaceAll(/<br\s*\/?>/gi, ' ')
    .replaceAll(/&(?:#(\d{1,6})|(\w+));/g, (reference, code?: string, name = '') =>
      code ? String.fromCodePoint(Number(code)) : (letters.get(name) ?? reference),
    )
    .replaceAll(/\s+/g, ' ')
    .trim();

const letters: ReadonlyMap<string, string> = new Map([
  ['quot', '"'],
  ['apos', "'"],
  ['amp', '&'],
  ['lt', '<'],
  ['gt', '>'],
  ['nbsp', ' '],
]);

/** The diagram's own title, between two lines of hyphens at its start. */
export const readTitle = (text: string): string | undefined => {
  const [, settings = ''] = /^\s*---[^\S\n]*\n([\s\S]*?)\n\s*---[^\S\n]*(?:\n|$)/.exec(text) ?? [];
  const [, title] = /^title:(.*)$/im.exec(settings) ?? [];

  return title?.trim().replace(/^(["'])(.*)\1$/, '$2') || undefined;
};

/** Comments on attributes, from the line before each, by the ids of the attributes. */
export const readNotes = (text: string, { children }: ErDocument): ReadonlyMap<string, string> =>
  new Map(
    children.flatMap(listAttributes).flatMap(({ id, range }) => {
      const [, note] =
        /\n[^\S\n]*%%([^\n]*)\n[^\S\n]*$/.exec(text.slice(Math.max(0, range.start - 500), range.start)) ?? [];
      return note?.trim() ? [[id, note.trim()] as const] : [];
    }),
  );

const listAttributes = (node: ErStatementNode): readonly Pick<ErStatementNode, 'id' | 'range'>[] => {
  if (node.type === 'Subgraph' || node.type === 'Relationship') return node.children.flatMap(listAttributes);
  return node.type === 'Entity' ? (node.children ?? []) : [];
};
