/*
 * Prints a numbered outline as Markdown and, separately, lists the picture files that the text
 * refers to. The two generators share no state: each counts for itself, and a picture finds its
 * file only because both go through the logo, the preface and the sections in the same order. A
 * change to the order or to what counts as a picture must therefore be made in both. Within the
 * text, blocks are taken from the shelf section by section, and each printed part is separated
 * from the one before by an empty line.
 */
import { assertNever } from '../../../common/assertNever.ts';
import { toSvgFile } from '../../../diagrams/paint/writeSvg.ts';
import {
  type Block,
  type NumberedSection,
  type PrintableBlock,
  type PropertyRow,
  type TableRow,
  type Value,
} from '../outline.ts';
import type { PrintRequest } from './printRequest.ts';
import { escapeMarkdown as escape, fence, proseToMarkdown, toCodeSpan, toMarkdownTable } from './prose.ts';

interface Printing {
  readonly anchors: ReadonlyMap<string, string>;
  /**
   * Each call uses up a number, so it must be called exactly once for each picture and in the
   * order of the text.
   */
  readonly addImage: (title: string, ending?: string) => string;
}

interface MarkdownRequest extends PrintRequest {
  /** The name of the folder beside the document that its pictures are in. */
  readonly pictureFolder: string;
}

export interface PictureFile {
  readonly name: string;
  /** In base 64. */
  readonly bytes: string;
}

/** Prints the text. Its pictures are files: places where people publish Markdown don't show those within the text. */
export async function* printMarkdown(request: MarkdownRequest): AsyncGenerator<string> {
  let isFirst = true;
  for await (const part of printParts(request)) {
    // Empty parts are skipped, as they would only add empty lines.
    if (part) yield `${isFirst ? '' : '\n'}${part}\n`;
    isFirst = false;
  }
}

/** The pictures in the order of the text, which names them by their number. */
export async function* listPictures({ outline, numbering, shelf }: PrintRequest): AsyncGenerator<PictureFile> {
  const { logo, preface } = outline;
  let count = 1;
  // The logo is number 1, as in `printParts`. Its bytes are what follows the comma of the data
  // address.
  yield { name: nameImage(count, getEnding(logo)), bytes: logo.slice(logo.indexOf(',') + 1) };
  for (const blocks of [preface, ...numbering.sections.map((section) => section.blocks ?? [])])
    for (const block of await shelf.take(blocks))
      if (block.kind === 'picture') yield { name: nameImage((count += 1)), bytes: toImage(block.svg) };
}

const nameImage = (place: number, ending = 'svg'): string => `image-${place}.${ending}`;

/** The ending for an image that is given as a data address. */
const getEnding = (address: string): string | undefined => /^data:image\/(?:x-)?(ico|\w+)/.exec(address)?.[1];

const createImages = (folder: string): Printing['addImage'] => {
  // `encodeURIComponent` throws on half of a surrogate pair, so the name is made well-formed
  // first. It also leaves parentheses as they are, and these could end the Markdown link too
  // early.
  const path = encodeURIComponent(folder.toWellFormed()).replaceAll('(', '%28').replaceAll(')', '%29');
  let count = 0;
  return (title, ending) => `![${escape(title)}](${path}/${nameImage((count += 1), ending)})`;
};

async function* printParts({ outline, numbering, shelf, pictureFolder }: MarkdownRequest): AsyncGenerator<string> {
  const { title, subtitle, logo, facts, preface, words } = outline;
  const { sections, anchors, contents } = numbering;
  const printing = { anchors, addImage: createImages(pictureFolder) };
  const print = async (blocks: readonly Block[] = []) =>
    (await shelf.take(blocks)).map((block) => printBlock(block, printing));

  // The logo has to be the first call of `addImage`, before the preface is printed, to get number
  // 1.
  yield* [
    printing.addImage('', getEnding(logo)),
    `# ${escape(title)}`,
    escape(subtitle),
    facts.map(({ name, value }) => `- **${escape(name)}:** ${printValue(value, printing)}`).join('\n'),
    `## ${escape(words.contents)}`,
    printContents(contents),
    ...(await print(preface)),
  ];
  for (const section of sections) yield* [printHeading(section), ...(await print(section.blocks))];
}

const printContents = (sections: readonly NumberedSection[]): string =>
  sections
    .map(
      ({ depthInContents, number, title, anchor }) =>
        `${'  '.repeat(depthInContents)}- [${number} ${escape(title)}](#${anchor})`,
    )
    .join('\n');

const printHeading = ({ id, rank, level, number, label, owner, title, anchor }: NumberedSection): string => {
  // A part without an id gets no anchor, since neither the contents nor a link by id can lead to
  // it.
  const place = id || rank !== 'part' ? `<a id="${anchor}"></a>\n\n` : '';
  // The document's title uses `#`, so a chapter begins with `##`. An owner takes the place of the
  // label.
  return `${place}${'#'.repeat(Math.min(6, level + 1))} ${number} ${escape([owner ?? label, title].filter(Boolean).join(' '))}`;
};

const printBlock = (block: PrintableBlock, printing: Printing): string => {
  switch (block.kind) {
    case 'caption':
      return `**${escape(block.text)}**`;
    case 'prose':
      return proseToMarkdown(block.markdown, 'page');
    case 'listing':
      return fence(block.text, block.language);
    case 'picture':
      return printing.addImage(block.title);
    case 'table':
      return toMarkdownTable([block.columns.map(escape), ...block.rows.map((row) => printRow(row, printing))]);
    case 'properties': {
      const rows = block.rows.map(({ name, value, depth }) => printRow({ cells: [name, value], depth }, printing));
      return toMarkdownTable([block.columns.map(escape), ...rows]);
    }
    default:
      return assertNever(block);
  }
};

/**
 * `btoa` throws on characters above U+00FF, so everything outside of ASCII becomes a numeric
 * reference, such as `&#233;` for "é". The `u` flag keeps surrogate pairs together as one
 * character.
 */
const toImage = (svg: string): string =>
  btoa(toSvgFile(svg).replace(/\P{ASCII}/gu, (letter) => `&#${letter.codePointAt(0)};`));

/** A cell can't span the row, so details are added to the description, which is the last cell but one. */
const printRow = ({ cells, depth = 0, details = [] }: TableRow, printing: Printing): readonly string[] => {
  const printDetail = ({ name, value }: PropertyRow) => `*${escape(name.trim())}:* ${printValue(value, printing)}`;
  return cells.map((cell, index) => {
    // Nesting is shown with `&emsp;`, because spaces at the start of a cell would be trimmed.
    const text = `${index === 0 ? '&emsp;'.repeat(depth) : ''}${printValue(cell, printing)}`;
    // Of four cells, the third gets the details. If it is empty, the filter drops it, so that the
    // cell doesn't begin with a line break.
    return index === cells.length - 2 ? [text, ...details.map(printDetail)].filter(Boolean).join('<br>') : text;
  });
};

const printValue = (value: Value, { anchors }: Printing): string => {
  if (typeof value === 'string') return escape(value);
  if ('markdown' in value) return proseToMarkdown(value.markdown, 'cell');
  if ('code' in value) return toCodeSpan(value.code);
  // Without an anchor, a link would lead nowhere, so just the text is printed.
  const anchor = anchors.get(value.linkTo);
  return anchor ? `[${escape(value.text)}](#${anchor})` : escape(value.text);
};
