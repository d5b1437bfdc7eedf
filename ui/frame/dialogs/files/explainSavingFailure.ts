/*
 * Turns a failed write into a sentence for the person: the read-only flag decides first, then the
 * system's error code, and other codes leave the error's own message.
 */
import { toPlainError } from '../../../../common/messages/plainError.ts';
import { getText } from '../../../../config/texts/getText.ts';
import { getFolderTrail } from './paths.ts';

export const explainSavingFailure = (error: unknown, path: string): string => {
  const { code, message, isFileReadOnly } = toPlainError(error);
  if (isFileReadOnly) return getText('MODAL_WINDOW___ERROR_FILE_IS_READ_ONLY');
  switch (code) {
    case 'EACCES':
    case 'EPERM':
    case 'EROFS':
      return getText('MODAL_WINDOW___ERROR_ACCESS_DENIED');
    case 'ENOENT':
      // The trail of "/home/anna/shop.json" ends with the file itself, so the last step but one is
      // "/home/anna".
      return getText('FILE_DIALOG___MISSING_FOLDER', { name: getFolderTrail(path).at(-2)?.path ?? path });
    case 'EISDIR':
      return getText('MODAL_WINDOW___MODEL_IS_FOLDER');
    case 'ENOSPC':
    case 'EDQUOT':
    case 'EFBIG':
      return getText('MODAL_WINDOW___ERROR_DISK_FULL');
    case 'ENAMETOOLONG':
      return getText('MODAL_WINDOW___ERROR_NAME_TOO_LONG');
    default:
      return message;
  }
};
