import { detectEr } from '@mermaid-js/diagram-er/language';

/**
 * The diagram that a file holds, each line where it was. Most diagrams live in Markdown documents, between fences: all
 * ER diagrams of one are read as one diagram, so an entity that several of them show is there once.
 */
export const findDiagram = (text: string): string => {
  const plain = text.replaceAll('\r\n', '\n').replaceAll(/^([^\S\n]*)%%$/gm, '$1  ');
  const blocks = [...plain.matchAll(fenced)].flatMap(({ index, 0: whole, groups: { content = '' } = {} }) => {
    const start = index + whole.indexOf('\n') + 1;
    return detectEr(content) ? { start, end: start + content.length, content } : [];
  });
  if (blocks.length === 0) return plain;

  const parts = blocks.flatMap(({ start, content }, index) => [
    blank(plain.slice(blocks[index - 1]?.end ?? 0, start)),
    index === 0 ? content : content.replace(heading, blank),
  ]);
  return parts.join('');
};

const fenced =
  /^[^\S\n]*(?<fence>`{3,}|~{3,})[^\S\n]*\{?mermaid\b[^\n]*\n(?<content>(?:(?![^\S\n]*\k<fence>)[^\n]*\n)*)/gm;

/** What stands before the first statement: settings, comments and the name of the kind. */
const heading = /^(?:\s*---\n[^]*?\n\s*---\n)?(?:\s*%%\{[^]*?\}%%|\s*%%[^\n]*)*\s*erDiagram\b/;

const blank = (text: string): string => text.replaceAll(/[^\n]/g, ' ');
