import type { TextRuler, TextStyle } from './textRuler.ts';

/** A part of a line with one style. */
interface TextRun {
  readonly text: string;
  readonly style: Extract<TextStyle, 'note' | 'bold' | 'italic'>;
}

export type TextLine = readonly TextRun[];

interface WrapRequest {
  /** The text in Markdown, which people use for notes and descriptions. */
  readonly text: string;
  readonly room: number;
  readonly ruler: TextRuler;
  /** The style of the whole text: bold, italic. */
  readonly fontStyle?: readonly string[] | undefined;
}

const known = new WeakMap<TextRuler, Map<string, readonly TextLine[]>>();
const mostKept = 2000;

/** Wraps a text to a column. The result is cached, since a diagram is painted many times a second. */
export const wrapText = ({ text, room, ruler, fontStyle }: WrapRequest): readonly TextLine[] => {
  const style = getUsualStyle(fontStyle);
  const key = `${style} ${room} ${text}`;
  const kept = known.get(ruler) ?? new Map<string, readonly TextLine[]>();
  const lines = kept.get(key) ?? readMarkdown(text, style).flatMap((line) => wrapLine(line, room, ruler));
  if (kept.size > mostKept) kept.clear();
  known.set(ruler, kept.set(key, lines));

  return lines;
};

const getUsualStyle = (fontStyle: readonly string[] = []): TextRun['style'] =>
  fontStyle.includes('bold') ? 'bold' : fontStyle.includes('italic') ? 'italic' : 'note';

/** Returns the width of the text without wrapping. */
export const measureText = (text: string, ruler: TextRuler, fontStyle?: readonly string[]): number =>
  Math.max(...readMarkdown(text, getUsualStyle(fontStyle)).map((line) => measureLine(line, ruler)));

const measureLine = (line: TextLine, ruler: TextRuler): number =>
  line.reduce((width, { text, style }) => width + ruler.measure(text, style), 0);

/**
 * Converts Markdown: headings and strong words are bold, and items of lists get a bullet. For links and code, only the
 * text is kept.
 */
const readMarkdown = (text: string, usual: TextRun['style']): readonly TextLine[] =>
  text.split(/\r?\n/).map((line) => {
    const heading = /^\s*#{1,6}\s+/.exec(line)?.[0];
    if (heading)
      return [
        {
          text: readInline(line.slice(heading.length), usual)
            .map((run) => run.text)
            .join(''),
          style: 'bold',
        },
      ];
    return readInline(line.replace(/^(\s*)[-*+]\s+/, '$1• '), usual);
  });

const inline = new RegExp(
  [
    /(?<strong>\*\*|__)(?<bold>\S.*?)\k<strong>/,
    // Underscores inside of names don't mark emphasis.
    /(?<!\w)(?<mark>[*_])(?<italic>[^\s*_][^*_]*)\k<mark>(?!\w)/,
    /`(?<code>[^`]+)`/,
    /~~(?<gone>.+?)~~/,
    /!?\[(?<link>[^\]]*)\]\([^)]*\)/,
  ]
    .map(({ source }) => source)
    .join('|'),
  'g',
);

const readInline = (line: string, usual: TextRun['style']): TextLine => {
  const runs: TextRun[] = [];
  const add = (text: string, style = usual): void => {
    if (text) runs.push({ text, style });
  };
  let end = 0;
  for (const match of line.matchAll(inline)) {
    const { bold, italic, code, gone, link } = match.groups ?? {};
    add(line.slice(end, match.index));
    if (bold) add(bold, 'bold');
    else if (italic) add(italic, 'italic');
    else add(code ?? gone ?? link ?? '');
    end = match.index + match[0].length;
  }
  add(line.slice(end));

  return runs;
};

const wrapLine = (line: TextLine, room: number, ruler: TextRuler): readonly TextLine[] => {
  const lines: TextLine[] = [];
  let current: TextLine = [];
  for (const word of getWords(line)) {
    const longer = joinRuns(current, word);
    if (current.length > 0 && measureLine(longer, ruler) > room) {
      lines.push(current);
      current = trimStart(word);
    } else current = longer;
  }

  return [...lines, current].map((each) => cutLine(each, room, ruler));
};

/** Splits a line into words, each with the spaces before it. The style may change inside of a word. */
const getWords = (line: TextLine): readonly TextLine[] => {
  const words: TextRun[][] = [];
  for (const { text, style } of line) {
    for (const piece of text.match(/\s*\S+|\s+$/g) ?? []) {
      const last = words.at(-1);
      if (last && !/^\s/.test(piece)) last.push({ text: piece, style });
      else words.push([{ text: piece, style }]);
    }
  }

  return words;
};

const trimStart = ([first, ...others]: TextLine): TextLine =>
  first ? [{ ...first, text: first.text.trimStart() }, ...others] : [];

const joinRuns = (line: TextLine, added: TextLine): TextLine =>
  added.reduce<TextLine>((runs, run) => {
    const last = runs.at(-1);
    return last?.style === run.style ? [...runs.slice(0, -1), { ...last, text: last.text + run.text }] : [...runs, run];
  }, line);

/** Only words that are wider than the column are cut. */
const cutLine = (line: TextLine, room: number, ruler: TextRuler): TextLine => {
  let left = room;
  return line.flatMap(({ text, style }) => {
    if (left <= 0) return [];
    const shown = ruler.cut(text, style, left);
    left = shown === text ? left - ruler.measure(text, style) : 0;
    return [{ text: shown, style }];
  });
};
