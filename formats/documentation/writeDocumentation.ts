import type { Bookmark } from '../../common/channels/pages.ts';
import { createOutline } from './content/chapters.ts';
import { numberSections } from './outline.ts';
import { printHtml } from './printing/printHtml.ts';
import { printMarkdown } from './printing/printMarkdown.ts';
import type { DocumentationRequest } from './request.ts';

export interface Documentation {
  /** For a PDF, the page to print. */
  readonly text: string;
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

  return {
    text: format === 'md' ? printMarkdown(outline, numbering) : printHtml(outline, numbering, medium),
    bookmarks,
  };
};
