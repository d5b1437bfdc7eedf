/*
 * Prints a numbered outline as one HTML page, yielded in pieces, so that the text of a long
 * document needn't be held as a whole. The head, cover, contents and preface come first, then the
 * sections in their numbered order, whose blocks are taken from the shelf only shortly before they
 * are printed. One printing state goes through all of these steps: it resolves links to anchors
 * and counts pictures. For paper, the stream of sections also passes through a step that marks
 * where a new part begins; for a screen, the sections are placed in a frame with the contents at
 * the side and a viewer at the end.
 */
import { assertNever } from '../../../common/assertNever.ts';
import { partBreak } from '../../../common/channels/pages.ts';
import { escapeHtml as escape } from '../../../common/escape.ts';
import { splitLongName } from '../../../common/splitLongName.ts';
import {
  tick,
  type NumberedSection,
  type Picture,
  type PrintableBlock,
  type PropertyRow,
  type Table,
  type Value,
} from '../outline.ts';
import type { Shelf } from '../shelf.ts';
import type { PrintRequest } from './printRequest.ts';
import { escapeText, proseToHtml } from './prose.ts';
import { commonStyle, getPaperStyle, screenStyle } from './styles.ts';
import { printViewer } from './viewer.ts';

interface Printing {
  readonly anchors: ReadonlyMap<string, string>;
  /** The number of pictures so far, since all of them share the ids of one page. */
  pictureCount: number;
}

interface PrintableSection extends NumberedSection {
  readonly blocks: readonly PrintableBlock[];
}

/**
 * Prints a single page that needs no network. The version for a screen can also be printed; the version for paper has
 * no script.
 */
export async function* printHtml(
  { outline, numbering, shelf, paper }: PrintRequest,
  medium: 'screen' | 'paper',
): AsyncGenerator<string> {
  const { title, subtitle, logo, facts, preface, words } = outline;
  const { sections, anchors } = numbering;
  // The cover, the preface and all sections must share this one object: a second counter would
  // start again at 1 and give two pictures the same prefix.
  const printing = { anchors, pictureCount: 0 };
  const cover = `<header class="cover"><img src="${escape(logo)}" alt="">
<p class="subtitle">${escape(subtitle)}</p><h1>${escape(title)}</h1>
<dl>${facts.map(({ name, value }) => `<dt>${escape(name)}</dt><dd>${printValue(value, printing)}</dd>`).join('')}</dl></header>`;
  const contents = printContents(numbering.contents, words.contents);
  const openingBlocks = printBlocks(await shelf.take(preface), printing);
  const opening = preface.length > 0 ? `<section class="preface">${openingBlocks}</section>` : '';

  const head = `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="${policy}">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${escape(title)}</title>
<style>${commonStyle}${getPaperStyle(title, paper)}${medium === 'screen' ? screenStyle : ''}</style>
</head>
<body>
`;
  const end = '\n</body>\n</html>\n';
  // On paper the contents are pages of their own after the cover. On a screen they are already
  // inside the frame, so they aren't yielded again there.
  if (medium === 'paper') {
    yield* [head, cover, contents, opening];
    yield* markParts(sections, printSections(sections, shelf, printing));
    return yield end;
  }

  const frame = `<div class="documentation-layout">
<input type="checkbox" class="documentation-layout__checkbox-toggler" id="documentation_checkbox_toggler">
<aside class="documentation-layout__left">
<label class="documentation-layout__toggler" for="documentation_checkbox_toggler" title="${escape(words.contents)}"></label>
<div class="documentation-layout__left-content">${contents}</div></aside>
<main class="documentation-layout__main" id="documentation-body">`;
  yield* [head, frame, cover, opening];
  yield* printSections(sections, shelf, printing);
  yield* ['</main></div>\n', printViewer(words), end];
}

async function* printSections(
  sections: readonly NumberedSection[],
  shelf: Shelf,
  printing: Printing,
): AsyncGenerator<string> {
  const take = async (section?: NumberedSection): Promise<PrintableSection | undefined> =>
    section && { ...section, blocks: await shelf.take(section.blocks ?? []) };
  // Only the current section and the next one are held with their blocks. The look ahead is needed
  // because a section without blocks takes its page format from its successor.
  let section = await take(sections[0]);
  for (let index = 1; section; index += 1) {
    const next = await take(sections[index]);
    yield printSection({ ...section, isWide: isWide(section, next) }, printing);
    section = next;
  }
}

/** In characters. A longer chapter is printed in parts, each of which may end with an incomplete page. */
const partLength = 700_000;

/**
 * Relies on getting exactly one text for each section in the same order, as `printSections` yields
 * them: the index is all that connects a text with its rank.
 */
async function* markParts(sections: readonly NumberedSection[], texts: AsyncIterable<string>): AsyncGenerator<string> {
  let length = 0;
  let index = 0;
  for await (const text of texts) {
    const rank = sections[index]?.rank;
    // Without this condition, a break could separate an object from its own parts. A long run of
    // parts therefore stays together, even beyond the limit.
    const mayBegin = rank !== 'part' && sections[index - 1]?.rank === 'part';
    // The length is that of the current part before this text. After 200,000 characters a chapter
    // begins a new part, since that exceeds 175,000, but an object has to wait until 700,000 are
    // exceeded.
    const begins = index === 0 || (mayBegin && length > partLength) || (rank === 'chapter' && length > partLength / 4);
    length = (begins ? 0 : length) + text.length;
    index += 1;
    yield begins ? partBreak + text : text;
  }
}

/**
 * Everything is forbidden except inline styles and scripts, and images and fonts from data
 * addresses, so a resource with any other address wouldn't load. The text is put into an attribute
 * in double quotes without escaping, so it may contain single quotes only.
 */
const policy =
  "default-src 'none'; style-src 'unsafe-inline'; script-src 'unsafe-inline'; img-src data:; font-src data:";

const printContents = (sections: readonly NumberedSection[], title: string): string => {
  const entries = sections.map(
    ({ rank, depthInContents, anchor, number, title: name }) =>
      `<li class="${rank}"${indent(depthInContents)}><a href="#${anchor}"><span class="number">${number}</span> <span class="name">${printLongName(name)}</span><span class="page" data-page-of="${anchor}"></span></a></li>`,
  );
  return `<nav class="documentation-navigation"><h2>${escape(title)}</h2><ol>\n${entries.join('\n')}\n</ol></nav>`;
};

/**
 * The parts are escaped one by one after the split, since splitting an escaped name could cut a
 * character reference in two.
 */
const printLongName = (name: string): string => {
  const parts = splitLongName(name);
  return parts
    ? `<span class="long" dir="auto">${parts.map((part) => `<span>${escape(part)}</span>`).join('')}</span>`
    : escape(name);
};

/**
 * A row or entry at depth 0, or without a depth, gets no attribute at all.
 */
const indent = (depth = 0): string => (depth > 0 ? ` style="--depth:${depth}"` : '');

/**
 * Sections follow each other without nesting, so that each can be skipped while it isn't visible, and have its own
 * page.
 */
const printSection = (
  { rank, level, anchor, number, label, owner, title, blocks, isWide }: PrintableSection & { isWide: boolean },
  printing: Printing,
): string => {
  // The title on the cover is the `h1`, so a chapter at level 1 becomes `h2`. HTML ends at `h6`,
  // which all levels from 5 on share.
  const tag = `h${Math.min(6, level + 1)}`;
  const plain = (text: string) => `<span class="label">${escape(text)}</span>`;
  // With an owner, its name is the main text and the section's title takes the place of the label,
  // so `label` itself isn't printed.
  const words = owner ? `${escape(owner)} ${plain(title)}` : `${label ? `${plain(label)} ` : ''}${escape(title)}`;
  const heading = `<span class="number">${number}</span> ${words}`;
  const classes = `${rank}${isWide ? ' wide' : ''}${blocks.length === 0 ? ' bare' : ''}`;
  return `<section class="${classes}"><${tag} class="documentation-header" id="${anchor}">${heading}</${tag}>\n${printBlocks(blocks, printing)}</section>\n`;
};

/** A heading without text gets the page format of the next section: otherwise it would be alone on an upright page. */
const isWide = ({ rank, blocks }: PrintableSection, next?: PrintableSection): boolean =>
  blocks.length === 0 && next
    ? next.rank !== 'chapter' && isWide(next)
    : rank !== 'chapter' && blocks.some(needsLandscape);

/**
 * A diagram of 1200 by 900 is turned, since 1200 is more than 1125. One of 1200 by 1000 stays
 * upright, since it would have to be wider than 1250.
 */
const needsLandscape = (block: PrintableBlock): boolean => {
  if (block.kind !== 'picture' || block.shape !== 'diagram') return false;
  const { width, height } = getSize(block);
  return width > 1100 && width > 1.25 * height;
};

/**
 * Expects the width directly before the height within the first 200 characters. If they aren't
 * found, both are 0, and the picture never asks for landscape.
 */
const getSize = ({ svg }: Picture) => {
  const [, width = '0', height = '0'] = /width="([\d.]+)" height="([\d.]+)"/.exec(svg.slice(0, 200)) ?? [];
  return { width: Number(width), height: Number(height) };
};

const printBlocks = (blocks: readonly PrintableBlock[], printing: Printing): string =>
  blocks.map((block) => printBlock(block, printing)).join('\n');

const printBlock = (block: PrintableBlock, printing: Printing): string => {
  switch (block.kind) {
    case 'caption':
      return `<p class="caption">${escape(block.text)}</p>`;
    case 'prose':
      return `<div class="prose">${proseToHtml(block.markdown)}</div>`;
    case 'listing':
      return `<pre class="listing" tabindex="0">${escapeText(block.text.trim())}</pre>`;
    case 'picture':
      return printPicture(block, printing);
    case 'table':
      return printTable(block, printing);
    case 'properties': {
      // Properties become an ordinary table with two cells in each row, so that nesting and values
      // are printed in one place.
      const rows = block.rows.map(({ name, value, depth }) => ({ cells: [name, value], depth }));
      return printTable({ kind: 'table', columns: block.columns, rows }, printing, 'properties');
    }
    default:
      return assertNever(block);
  }
};

/**
 * The picture is a part of the page and not an image, so that it has the page's font, and its names can be searched.
 */
const printPicture = (picture: Picture, printing: Printing): string => {
  const { shape, title } = picture;
  const { width } = getSize(picture);
  const prefix = `picture.${(printing.pictureCount += 1)}.`;
  // `$&` keeps the matched text and puts the prefix behind it: in the first picture, `url(#a`
  // becomes `url(#picture.1.a`. Definitions and references must change together, or the clipping
  // would be lost.
  const svg = picture.svg.replace(/<clipPath id="|clip-path="url\(#/g, `$&${prefix}`);
  return `<figure class="${shape}" style="--width:${width}px" tabindex="0" role="img" aria-label="${escape(title)}">${svg}</figure>`;
};

/**
 * HTML allows the end tags of cells, rows and table sections to be left out, which keeps large
 * tables shorter.
 */
const printTable = (
  { columns, rows, isOfFields }: Table,
  printing: Printing,
  kind = isOfFields ? 'fields' : 'list',
): string => {
  const printDetail = ({ name, value }: PropertyRow) =>
    `<div><i>${escape(name)}</i> ${printValue(value, printing)}</div>`;
  const lines = rows.map(({ cells, depth, details = [] }) => {
    const texts = cells.map((cell) => printValue(cell, printing));
    // Most fields have no comment, so the description can use the space.
    const isWidened = isOfFields && texts.at(-1) === '';
    // With the cells A, B, C and an empty last one, this prints A and B as they are and C across
    // two columns, so the row still fills all four.
    const own = isWidened
      ? `<td>${texts.slice(0, -2).join('<td>')}<td colspan="2">${texts.at(-2)}`
      : `<td>${texts.join('<td>')}`;
    if (details.length === 0) return `<tr${indent(depth)}>${own}`;
    // An empty cell comes first and the details span the rest: 1 + 3 for four columns.
    const more = `<td><td colspan="${columns.length - 1}">${details.map(printDetail).join(' ')}`;
    return `<tr class="continued"${indent(depth)}>${own}<tr class="details">${more}`;
  });
  const head = columns.map((column) => `<th>${escape(column)}`).join('');
  return `<table class="${kind}${rows.length <= 12 ? ' short' : ''}"><thead><tr>${head}<tbody>\n${lines.join('\n')}</table>`;
};

const printValue = (value: Value, { anchors }: Printing): string => {
  // A single character of this kind would double the memory for the whole text.
  if (value === tick) return '&check;';
  // An empty text must stay empty, because `printTable` compares the last cell with '' to widen
  // the one before.
  if (typeof value === 'string') return value && escapeText(value);
  if ('markdown' in value) return value.markdown && proseToHtml(value.markdown);
  if ('code' in value) return `<code>${escape(value.code)}</code>`;
  // An item without a section in the document has no anchor, so its name is printed without a
  // link.
  const anchor = anchors.get(value.linkTo);
  return anchor ? `<a href="#${anchor}">${escape(value.text)}</a>` : escape(value.text);
};
