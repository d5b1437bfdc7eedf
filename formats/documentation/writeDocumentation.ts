import type { Bookmark } from '../../common/channels/pages.ts';
import { createOutline } from './content/chapters.ts';
import { numberSections } from './outline.ts';
import { printHtml } from './printing/printHtml.ts';
import { printMarkdown } from './printing/printMarkdown.ts';
import type { DocumentationRequest } from './request.ts';

export interface Documentation {
  /** For a PDF, the page to print. In chunks: one text of many megabytes is copied whenever it is touched. */
  readonly chunks: readonly string[];
  readonly bookmarks: readonly Bookmark[];
}

/** The documentation of a model as one text. */
export const writeDocumentation = async (request: DocumentationRequest): Promise<Documentation> => {
  const { format } = request;
  const outline = await createOutline(request);
  const numbering = numberSections(outline.chapters);
  const bookmarks = numbering.contents.map(({ number, title, anchor, depthInContents }) => ({
    title: `${number} ${title}`,
    anchor,
    depth: depthInContents,
  }));
  const medium = format === 'pdf' ? 'paper' : 'screen';
  const texts = format === 'md' ? printMarkdown(outline, numbering) : printHtml(outline, numbering, medium);

  return { chunks: joinToChunks(texts), bookmarks };
};

/** In letters. Each chunk is one call to the disk. */
const chunkLength = 100_000;

const joinToChunks = (texts: readonly string[]): readonly string[] => {
  let length = 0;
  const chunks = Map.groupBy(texts, (text) => Math.floor((length += text.length) / chunkLength));
  return [...chunks.values()].map((chunk) => chunk.join(''));
};
