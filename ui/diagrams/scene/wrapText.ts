import type { TextRuler, TextStyle } from './textRuler.ts';

interface WrapRequest {
  /** Markdown; on a diagram it reads as plain text. */
  readonly text: string;
  readonly style: TextStyle;
  readonly room: number;
  readonly ruler: TextRuler;
}

const known = new WeakMap<TextRuler, Map<string, readonly string[]>>();
const mostKept = 2000;

/** The lines of a text in a column. Kept, since a diagram is painted many times a second. */
export const wrapText = ({ text, style, room, ruler }: WrapRequest): readonly string[] => {
  const key = `${style} ${room} ${text}`;
  const kept = known.get(ruler) ?? new Map<string, readonly string[]>();
  const lines = kept.get(key) ?? readMarkdown(text).flatMap((line) => wrapLine(line, style, { room, ruler }));
  if (kept.size > mostKept) kept.clear();
  known.set(ruler, kept.set(key, lines));

  return lines;
};

/** Takes the marks of headings, emphasis, code and links away; list items get a bullet. */
const readMarkdown = (text: string): readonly string[] =>
  text.split(/\r?\n/).map((line) =>
    line
      .replace(/^\s*#{1,6}\s+/, '')
      .replace(/^(\s*)[-*+]\s+/, '$1• ')
      .replace(/!?\[([^\]]*)\]\([^)]*\)/g, '$1')
      .replace(/(\*\*|__|`|~~)/g, '')
      .replace(/(^|\W)[*_]([^*_]+)[*_](?=\W|$)/g, '$1$2'),
  );

const wrapLine = (
  text: string,
  style: TextStyle,
  { room, ruler }: { readonly room: number; readonly ruler: TextRuler },
): readonly string[] => {
  const lines: string[] = [];
  let line = '';
  for (const word of text.split(' ')) {
    const longer = line ? `${line} ${word}` : word;
    if (line && ruler.measure(longer, style) > room) {
      lines.push(line);
      line = word;
    } else line = longer;
  }

  return [...lines, line].map((each) => ruler.cut(each, style, room));
};
