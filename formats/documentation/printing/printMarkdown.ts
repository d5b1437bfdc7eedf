import { assertNever } from '../../../common/assertNever.ts';
import {
  type Block,
  type NumberedSection,
  type Numbering,
  type Outline,
  type PropertyRow,
  type TableRow,
  type Value,
} from '../outline.ts';
import { escapeMarkdown as escape, fence, proseToMarkdown, toCodeSpan, toMarkdownTable } from './prose.ts';

interface Printing {
  readonly anchors: ReadonlyMap<string, string>;
  /** Their data stands at the end of the file, so that its text can be read as it is. */
  readonly images: string[];
}

/** One file, its pictures inside of it. */
export const printMarkdown = (
  { title, subtitle, logo, facts, preface, words }: Outline,
  { sections, anchors, contents }: Numbering,
): readonly string[] => {
  const printing = { anchors, images: [] };
  const print = (blocks: readonly Block[] = []) => blocks.map((block) => printBlock(block, printing));

  const parts = [
    addImage(printing, '', logo),
    `# ${escape(title)}`,
    escape(subtitle),
    facts.map(({ name, value }) => `- **${escape(name)}:** ${printValue(value, printing)}`).join('\n'),
    `## ${escape(words.contents)}`,
    printContents(contents),
    ...print(preface),
    ...sections.flatMap((section) => [printHeading(section), ...print(section.blocks)]),
  ];
  const images = printing.images.map((address, index) => `[image-${index + 1}]: ${address}`);
  return [...parts, ...images].filter(Boolean).map((part, index) => `${index > 0 ? '\n' : ''}${part}\n`);
};

const printContents = (sections: readonly NumberedSection[]): string =>
  sections
    .map(
      ({ depthInContents, number, title, anchor }) =>
        `${'  '.repeat(depthInContents)}- [${number} ${escape(title)}](#${anchor})`,
    )
    .join('\n');

const printHeading = ({ id, rank, level, number, label, owner, title, anchor }: NumberedSection): string => {
  const place = id || rank !== 'part' ? `<a id="${anchor}"></a>\n\n` : '';
  return `${place}${'#'.repeat(Math.min(6, level + 1))} ${number} ${escape([owner ?? label, title].filter(Boolean).join(' '))}`;
};

const printBlock = (block: Block, printing: Printing): string => {
  switch (block.kind) {
    case 'caption':
      return `**${escape(block.text)}**`;
    case 'prose':
      return proseToMarkdown(block.markdown, 'page');
    case 'listing':
      return fence(block.text, block.language);
    case 'picture':
      return addImage(printing, block.title, toImageAddress(block.svg));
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

const addImage = ({ images }: Printing, title: string, address: string): string =>
  `![${escape(title)}][image-${images.push(address)}]`;

/** An image lacks the page's font. Whichever stands in is set a little smaller, so that names keep to their room. */
const toImageAddress = (svg: string): string => {
  const ascii = svg.replace(/\P{ASCII}/gu, (letter) => `&#${letter.codePointAt(0)};`);
  return `data:image/svg+xml;base64,${btoa(ascii.replace(' style="', '$&font-size-adjust:0.49;'))}`;
};

/** A cell can't span the row, so details follow the description, which is the last but one. */
const printRow = ({ cells, depth = 0, details = [] }: TableRow, printing: Printing): readonly string[] => {
  const printDetail = ({ name, value }: PropertyRow) => `*${escape(name.trim())}:* ${printValue(value, printing)}`;
  return cells.map((cell, index) => {
    const text = `${index === 0 ? '&emsp;'.repeat(depth) : ''}${printValue(cell, printing)}`;
    return index === cells.length - 2 ? [text, ...details.map(printDetail)].filter(Boolean).join('<br>') : text;
  });
};

const printValue = (value: Value, { anchors }: Printing): string => {
  if (typeof value === 'string') return escape(value);
  if ('markdown' in value) return proseToMarkdown(value.markdown, 'cell');
  if ('code' in value) return toCodeSpan(value.code);
  const anchor = anchors.get(value.linkTo);
  return anchor ? `[${escape(value.text)}](#${anchor})` : escape(value.text);
};
