import type { Bookmark } from '../../common/channels/pages.ts';

// Supports only the simple kind of PDF that the browser writes: with one table of objects, and no compressed
// dictionaries.

export interface PrintedPart {
  /** The objects by their number, without the enclosing lines. Each letter stands for a byte. */
  readonly objects: readonly string[];
  readonly pageTree: number;
  readonly info: number;
  /** The root of the tags that tell headings, tables and pictures to those who listen. Without tags, it is 0. */
  readonly tags: number;
  /** The object numbers of the pages, in their order. */
  readonly pages: readonly number[];
  /** The position of each anchor that the part links to. */
  readonly places: ReadonlyMap<string, { readonly page: number; readonly view: string }>;
}

/**
 * The browser removes links to anchors that are on another page, but keeps those to this address followed by the
 * anchor.
 */
export const otherPart = 'https://other-part.invalid/';

export const readPart = (bytes: Uint8Array): PrintedPart => {
  const text = Buffer.from(bytes).toString('latin1');
  const tableStart = Number(/startxref\s+(\d+)/.exec(text.slice(-60))?.[1]);
  const table = text.slice(tableStart);
  const starts = [...table.matchAll(/^(\d{10}) \d{5} [nf]/gm)].map(([, start]) => Number(start));
  const sorted = [...starts, tableStart].toSorted((one, other) => one - other);
  const ends = new Map(sorted.map((start, index) => [start, sorted[index + 1]]));
  const objects = starts.map((start) => {
    const whole = start > 0 ? text.slice(start, ends.get(start)) : '';
    return whole.slice(whole.indexOf('\n') + 1, whole.lastIndexOf('\nendobj'));
  });
  const catalog = objects[findReference(table, 'Root')];
  if (!catalog) throw new Error('The browser wrote a kind of PDF that cannot be joined.');

  const listPages = (number: number): readonly number[] => {
    const kids = /\/Kids \[([^\]]*)/.exec(objects[number] ?? '')?.[1];
    return kids === undefined ? [number] : [...kids.matchAll(reference)].flatMap(([, kid]) => listPages(Number(kid)));
  };
  const pageTree = findReference(catalog, 'Pages');
  const pages = listPages(pageTree);
  const named = (objects[findReference(catalog, 'Dests')] ?? '').matchAll(/\/(\S+) \[(\d+) 0 R ([^\]]*)\]/g);
  const places = new Map(
    [...named].map(([, name = '', page, view = '']) => [name, { page: pages.indexOf(Number(page)), view }]),
  );
  const [info, tags] = [findReference(table, 'Info'), findReference(catalog, 'StructTreeRoot')];
  return { objects, pageTree, info, tags, pages, places };
};

const reference = /(\d+) 0 R/g;

const findReference = (dictionary: string, key: string): number =>
  Number(new RegExp(`/${key} (\\d+) 0 R`).exec(dictionary)?.[1] ?? 0);

/** The PDF that is being created. An object may be listed before its content is known. */
interface Joined {
  readonly objects: string[];
  readonly add: (content?: string) => number;
}

/**
 * Joins the parts into one PDF, with working links between them. A book also gets bookmarks, and page numbers except on
 * the first page.
 */
export async function* joinPdfs(
  parts: readonly PrintedPart[],
  bookmarks?: readonly Bookmark[],
): AsyncGenerator<Uint8Array> {
  const objects = [''];
  const joined: Joined = { objects, add: (content = '') => objects.push(content) - 1 };
  const shifts = parts.map((part, index) => {
    const shift = objects.length - 1;
    for (const object of part.objects.slice(1)) joined.add(moveObject(object, shift, index));
    return shift;
  });
  const shifted = (index: number, number = 0) => number + (shifts[index] ?? 0);
  const pages = parts.flatMap((part, index) => part.pages.map((page) => shifted(index, page)));
  const trees = parts.map(({ pageTree }, index) => shifted(index, pageTree));
  const tree = joined.add(
    `<</Type /Pages /Count ${pages.length} /Kids [${trees.map((each) => `${each} 0 R`).join(' ')}]>>`,
  );
  for (const each of trees) objects[each] = (objects[each] ?? '').replace('<<', `<</Parent ${tree} 0 R `);
  const places = parts.flatMap((part, index) =>
    [...part.places].map(([name, { page, view }]) => `/${name} [${shifted(index, part.pages[page])} 0 R ${view}]`),
  );
  if (bookmarks) numberPages(joined, pages);
  const anchors = joined.add(`<<${places.join('\n')}>>`);
  const outlines = bookmarks ? ` /Outlines ${addBookmarks(joined, bookmarks)} 0 R /PageMode /UseOutlines` : '';
  const marks = parts[0]?.tags
    ? joinTags(
        joined,
        parts.map(({ tags }, index) => shifted(index, tags)),
      )
    : '';
  const catalog = joined.add(`<</Type /Catalog /Pages ${tree} 0 R /Dests ${anchors} 0 R${outlines}${marks}>>`);

  yield* printFile(objects, `/Root ${catalog} 0 R /Info ${parts[0]?.info} 0 R`);
}

const linkToOtherPart = new RegExp(`/A <<[^>]*\\(${otherPart}([\\w.-]+)\\)>>`);

/** What a page calls its tags, as a number among those of all parts. No part has so many. */
const shiftKey = (key: string, part: number): string => String(Number(key) + part * 1_000_000);

/**
 * What takes room, and is clear without it. The cells of a table also name their headers by ids, which each part counts
 * anew, while the scope of a header says the same.
 */
const needless =
  /\/Type \/StructElem\s|\/ID \(node\d+\)| ?<<\/O \/Table\s\/(?:Headers \[[^\]]*\]|RowSpan 1|ColSpan 1)>>/g;

const moveObject = (object: string, shift: number, part: number): string => {
  const found = object.indexOf('>> stream\n');
  const end = found < 0 ? object.length : found;
  const dictionary = object
    .slice(0, end)
    .replace(reference, (_, number: string) => `${Number(number) + shift} 0 R`)
    .replace(/(?<=\/StructParents? )\d+/, (key) => shiftKey(key, part))
    .replace(needless, '');
  return dictionary.replace(linkToOtherPart, '/Dest /$1') + object.slice(end);
};

/** Puts the tags of all parts into one document, and returns what the catalog says of them. */
const joinTags = ({ objects, add }: Joined, roots: readonly number[]): string => {
  const [root, book] = [add(), add()];
  const parts = roots.map((number) => findReference(objects[number] ?? '', 'K'));
  const parents = roots.map((number, part) => {
    const list = objects[findReference(objects[number] ?? '', 'ParentTree')] ?? '';
    const keys = /\/Nums \[([^\]]*)/.exec(list)?.[1] ?? '';
    return keys.replace(/(\d+)(?= \d+ 0 R)/g, (key) => shiftKey(key, part));
  });
  for (const part of parts) {
    const inside = (objects[part] ?? '').replace('/S /Document', '/S /Part');
    objects[part] = inside.replace(/\/P \d+ 0 R/, `/P ${book} 0 R`);
  }
  const list = parts.map((part) => `${part} 0 R`).join(' ');
  objects[book] = `<</S /Document /P ${root} 0 R /K [${list}]>>`;
  objects[root] = `<</Type /StructTreeRoot /K ${book} 0 R /ParentTree <</Nums [${parents.join(' ')}]>>>>`;
  return ` /StructTreeRoot ${root} 0 R /MarkInfo <</Marked true>> /Lang (en) /ViewerPreferences <</DisplayDocTitle true>>`;
};

/** The style of page numbers, in points. They are in the bottom margin, which the parts leave empty. */
const pageNumber = { size: 7.5, right: 51, bottom: 26.5, color: '0.314 0.384 0.388' };

const numberPages = ({ objects, add }: Joined, pages: readonly number[]): void => {
  const addStream = (content: string) => add(`<</Length ${content.length}>> stream\n${content}\nendstream`);
  const font = `/PageNumber ${add('<</Type /Font /Subtype /Type1 /BaseFont /Helvetica>>')} 0 R`;
  const save = addStream('q');
  const { size, right, bottom, color } = pageNumber;
  for (const [index, number] of [...pages.entries()].slice(1)) {
    const page = objects[number] ?? '';
    const text = String(index + 1);
    // All digits of this font are equally wide.
    const x = Number(/\/MediaBox \[0 0 ([\d.]+)/.exec(page)?.[1]) - right - text.length * size * 0.556;
    const stamp = addStream(
      `Q /Artifact BMC BT ${color} rg /PageNumber ${size} Tf ${x.toFixed(2)} ${bottom} Td (${text}) Tj ET EMC`,
    );
    const withFonts = page.includes('/Font <<') ? page : page.replace('/Resources <<', '$&/Font <<>> ');
    objects[number] = withFonts
      .replace('/Font <<', `$&${font} `)
      .replace(/\/Contents (\d+ 0 R)/, `/Contents [${save} 0 R $1 ${stamp} 0 R]`);
  }
};

/** Adds the bookmarks, with only the top level expanded. */
const addBookmarks = ({ objects, add }: Joined, bookmarks: readonly Bookmark[]): number => {
  const root = add();
  const around = [root];
  const marks = bookmarks.map((bookmark) => {
    const number = add();
    around[bookmark.depth + 1] = number;
    return { ...bookmark, number, parent: around[bookmark.depth] ?? root };
  });
  const byParent = Map.groupBy(marks, ({ parent }) => parent);
  const printInside = (number: number): string => {
    const inside = byParent.get(number);
    const count = `/Count ${number === root ? '' : '-'}${inside?.length}`;
    return inside ? `/First ${inside[0]?.number} 0 R /Last ${inside.at(-1)?.number} 0 R ${count}` : '';
  };
  for (const siblings of byParent.values()) {
    siblings.forEach(({ number, parent, title, anchor }, index) => {
      const before = siblings[index - 1];
      const after = siblings[index + 1];
      const ties = `/Parent ${parent} 0 R${before ? ` /Prev ${before.number} 0 R` : ''}${after ? ` /Next ${after.number} 0 R` : ''}`;
      const letters = Buffer.from(`\ufeff${title}`, 'utf16le').swap16().toString('hex');
      objects[number] = `<</Title <${letters}> /Dest /${anchor} ${ties} ${printInside(number)}>>`;
    });
  }
  objects[root] = `<</Type /Outlines ${printInside(root)}>>`;
  return root;
};

const objectsAtOnce = 1000;

function* printFile(objects: readonly string[], trailer: string): Generator<Uint8Array> {
  const head = '%PDF-1.4\n%\xd3\xeb\xe9\xe1\n';
  const table = [`xref\n0 ${objects.length}\n0000000000 65535 f \n`];
  let length = head.length;
  yield Buffer.from(head, 'latin1');
  for (let first = 1; first < objects.length; first += objectsAtOnce) {
    const texts = objects.slice(first, first + objectsAtOnce).map((content, index) => {
      const text = `${first + index} 0 obj\n${content}\nendobj\n`;
      table.push(`${String(length).padStart(10, '0')} 00000 n \n`);
      length += text.length;
      return text;
    });
    yield Buffer.from(texts.join(''), 'latin1');
  }
  yield Buffer.from(`${table.join('')}trailer\n<</Size ${objects.length} ${trailer}>>\nstartxref\n${length}\n%%EOF\n`);
}
