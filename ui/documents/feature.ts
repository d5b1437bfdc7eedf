/*
 * Puts one command for each document format into the publish menu. They differ in format and text
 * alone, and load the code that asks and writes when first run.
 */
import type { TextKey } from '../../config/texts/getText.ts';
import type { DocumentFormat } from '../../formats/documentation/request.ts';
import { isModelOpen } from '../frame/activity.ts';
import type { Command } from '../frame/commands/commands.ts';
import type { Feature } from '../frame/feature.ts';

const commandOf = (format: DocumentFormat, text: TextKey): Command => ({
  text,
  isVisible: isModelOpen,
  run: async function generateDocumentationAction(dispatch) {
    await dispatch((await import('./generateDocumentation.ts')).generateDocumentation(format));
  },
});

/**
 * The menu takes its entries from these keys, so their order here is the order shown: HTML, PDF,
 * Markdown.
 */
const commands = {
  exportToHTML: commandOf('html', 'DOCUMENTATION___AS_HTML'),
  exportToPDF: commandOf('pdf', 'DOCUMENTATION___AS_PDF'),
  exportToMD: commandOf('md', 'DOCUMENTATION___AS_MARKDOWN'),
};

export const documentsFeature: Feature = {
  commands,
  menus: { '+publish': [{ text: 'MAIN_MENU___GENERATE_DOCUMENTATION', groups: [Object.keys(commands)] }] },
};
