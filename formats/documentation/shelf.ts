import type { Block, PrintableBlock, Section, ShelvedBlocks } from './outline.ts';

/**
 * Stores the pictures, tables and scripts of a document until they are printed, since the contents come first but are
 * known last. For a large model, they take much more than the available memory.
 */
export interface Shelf {
  readonly put: (blocks: readonly Block[]) => Promise<readonly Block[]>;
  readonly take: (blocks: readonly Block[]) => Promise<readonly PrintableBlock[]>;
}

/** Texts outside of memory, by number. */
export interface Pages {
  readonly write: (page: number, text: string) => Promise<unknown>;
  readonly read: (page: number) => Promise<string>;
}

/** In characters. A small document never fills one page, and stays in memory. */
const usualPageLength = 2_000_000;

/** An object's schema, sample and script were stored long before its tables, and are printed together with them. */
const mostOpenPages = 6;

export const createShelf = (pages: Pages, pageLength = usualPageLength): Shelf => {
  let page = 0;
  let lines: string[] = [];
  let length = 0;
  const open = new Map<number, readonly string[]>();

  const readPage = async (wanted: number): Promise<readonly string[]> => {
    if (wanted === page) return lines;
    const found = open.get(wanted) ?? (await pages.read(wanted)).split('\n');
    // The page that was read last is removed last.
    open.delete(wanted);
    open.set(wanted, found);
    for (const [oldest] of open) if (open.size > mostOpenPages) open.delete(oldest);
    return found;
  };
  const takeOne = async ({ page: wanted, line }: ShelvedBlocks): Promise<readonly PrintableBlock[]> =>
    take(JSON.parse((await readPage(wanted))[line] ?? '[]') as readonly Block[]);
  const take = async (blocks: readonly Block[]): Promise<readonly PrintableBlock[]> => {
    const taken: PrintableBlock[] = [];
    for (const block of blocks) taken.push(...(block.kind === 'shelved' ? await takeOne(block) : [block]));
    return taken;
  };

  return {
    take,
    put: async (blocks) => {
      if (blocks.every(({ kind }) => kind === 'shelved')) return blocks;
      const shelved: ShelvedBlocks = { kind: 'shelved', page, line: lines.length };
      const text = JSON.stringify(blocks);
      lines.push(text);
      length += text.length;
      if (length >= pageLength) {
        await pages.write(page, lines.join('\n'));
        page += 1;
        lines = [];
        length = 0;
      }
      return [shelved];
    },
  };
};

/** Stores the content of a section and of everything below it. Only the headings stay in memory. */
export const shelve = async (shelf: Shelf, section: Section): Promise<Section> => {
  const sections: Section[] = [];
  for (const inner of section.sections ?? []) sections.push(await shelve(shelf, inner));
  return {
    ...section,
    ...(section.blocks && { blocks: await shelf.put(section.blocks) }),
    ...(section.sections && { sections }),
  };
};
