import { availableParallelism, freemem, totalmem } from 'node:os';
import { buffer } from 'node:stream/consumers';
import { partBreak, type Bookmark } from '../../common/channels/pages.ts';
import { mapAtOnce } from '../../common/mapAtOnce.ts';
import { joinPdfs, otherPart, readPart, type PrintedPart } from './joinPdfs.ts';

interface Book {
  readonly html: string;
  /** Undefined for single sheets without page numbers. */
  readonly bookmarks: readonly Bookmark[] | undefined;
  readonly print: (html: string) => AsyncIterable<Uint8Array>;
  readonly onProgress: (fraction: number) => void;
}

/** Each part takes a processor, and so many bytes. */
const memoryOfPart = 1200 * 1024 * 1024;
const mostAtOnce = 6;

/** In characters. A longer part has a large diagram, and may need all the memory that there is. */
const longestBesideOthers = 3_000_000;

const countAtOnce = (): number => {
  // A Mac doesn't count what it would free at once.
  const free = process.platform === 'darwin' ? totalmem() / 2 : freemem();
  return Math.max(1, Math.min(mostAtOnce, availableParallelism(), Math.floor(free / memoryOfPart)));
};

/**
 * A browser prints about eighty pages per second on one processor, and keeps them all in memory. So a book is printed
 * in several parts at the same time. These also show the page of each heading: the first part, with the table of
 * contents, is then printed again.
 */
export const printBook = async ({ html, bookmarks, print, onProgress }: Book): Promise<AsyncIterable<Uint8Array>> => {
  const bodyStart = html.indexOf('<body>') + '<body>'.length;
  const bodies = html.slice(bodyStart).split(partBreak);
  let done = 0;
  const printPart = async (body: string): Promise<PrintedPart> => {
    const part = readPart(await buffer(print(html.slice(0, bodyStart) + linkAcrossParts(body))));
    onProgress((done += 1) / (bodies.length + 1));
    return part;
  };
  const isLong = (body: string) => body.length > longestBesideOthers;
  const alone = new Map<string, PrintedPart>();
  for (const body of bodies.filter(isLong)) alone.set(body, await printPart(body));
  const parts = await mapAtOnce(bodies, async (body) => alone.get(body) ?? printPart(body), countAtOnce());
  if (!bookmarks) return joinPdfs(parts);

  const pageOf = new Map<string, number>();
  let before = 0;
  for (const { places, pages } of parts) {
    for (const [anchor, { page }] of places) pageOf.set(anchor, before + page + 1);
    before += pages.length;
  }
  const [front = ''] = bodies;
  const numbered = front.replace(
    /data-page-of="([^"]*)">/g,
    (start, anchor: string) => start + (pageOf.get(anchor) ?? ''),
  );
  return joinPdfs(parts.with(0, await printPart(numbered)), bookmarks);
};

/** The browser only stores the position of an anchor if the same page links to it. */
const linkAcrossParts = (body: string): string => {
  const own = new Set([...body.matchAll(/<h\d [^>]*id="([^"]+)"/g)].map(([, anchor]) => anchor));
  const links = [...own].map((anchor) => `<a href="#${anchor}"></a>`).join('');
  const toCrossLink = (link: string, anchor: string) => (own.has(anchor) ? link : `<a href="${otherPart}${anchor}"`);
  return `<div hidden>${links}</div>${body.replace(/<a href="#([^"]+)"/g, toCrossLink)}`;
};
