import type { Bookmark } from '../../common/channels/pages.ts';
import { createOutline } from './content/chapters.ts';
import { numberSections } from './outline.ts';
import { printHtml } from './printing/printHtml.ts';
import { listPictures, printMarkdown, type PictureFile } from './printing/printMarkdown.ts';
import type { PrintRequest } from './printing/printRequest.ts';
import type { DocumentationRequest, DocumentFormat } from './request.ts';

export interface Documentation {
  /**
   * For a PDF, the pages to print. Each is created on request, since all of them may take more than the available
   * memory.
   */
  readonly texts: AsyncIterable<string>;
  /** The approximate number of texts. */
  readonly textCount: number;
  readonly bookmarks: readonly Bookmark[];
  /** The files that a Markdown text shows. The other formats contain their pictures. */
  readonly pictures?: AsyncGenerator<PictureFile>;
}

export const writeDocumentation = async (request: DocumentationRequest): Promise<Documentation> => {
  const { format, shelf, paper, pictureFolder = '' } = request;
  const outline = await createOutline(request);
  const numbering = numberSections(outline.chapters);
  const bookmarks = numbering.contents.map(({ number, title, anchor, depthInContents }) => ({
    title: `${number} ${title}`,
    anchor,
    depth: depthInContents,
  }));
  const printed = printers[format]({ outline, numbering, shelf, paper, pictureFolder });
  return { ...printed, textCount: numbering.sections.length, bookmarks };
};

type Printer = (
  request: PrintRequest & { readonly pictureFolder: string },
) => Pick<Documentation, 'texts' | 'pictures'>;

const printers: Readonly<Record<DocumentFormat, Printer>> = {
  html: (request) => ({ texts: printHtml(request, 'screen') }),
  pdf: (request) => ({ texts: printHtml(request, 'paper') }),
  md: (request) => ({ texts: printMarkdown(request), pictures: listPictures(request) }),
};
