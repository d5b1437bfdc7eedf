import type { Thunk } from '../store/store.ts';
import { defineDialog, openDialog } from './dialogs/dialogs.ts';

export type OptionsPage =
  | 'general'
  | 'display'
  | 'paths'
  | 'proxy'
  | 'reverseEngineering'
  | 'forwardEngineering'
  | 'documentation'
  | 'customProperties'
  | 'namingConventions'
  | 'git';

export const optionsDialog = defineDialog<{ readonly page: OptionsPage | undefined }>('options', {
  answerUnattended: () => undefined,
});

/**
 * Opens the options, and waits until they are closed. Without a page, the one is shown that the person looked at last.
 */
export const openOptions = (page?: OptionsPage): Thunk<Promise<void>> => openDialog(optionsDialog, { page });
