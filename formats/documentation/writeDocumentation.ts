import { createOutline } from './content/chapters.ts';
import { printHtml } from './printing/printHtml.ts';
import { printMarkdown } from './printing/printMarkdown.ts';
import type { DocumentationRequest } from './request.ts';

/** The documentation of a model as one text. For a PDF, that is the page to print. */
export const writeDocumentation = async (request: DocumentationRequest): Promise<string> => {
  const outline = await createOutline(request);

  return request.format === 'md'
    ? printMarkdown(outline)
    : printHtml(outline, request.format === 'pdf' ? 'paper' : 'screen');
};
