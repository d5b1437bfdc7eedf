import { isResponseError } from '../../http/responses.ts';

/** Whoever can't read the repository hears that, and not that the file is missing. */
export const checkFileExists = async (
  askForFile: () => Promise<unknown>,
  askForRepository: () => Promise<unknown>,
): Promise<{ readonly exists: boolean }> => {
  try {
    await askForFile();
    return { exists: true };
  } catch (error) {
    // Of a busy server nothing is known. A file that was taken for missing would be written over.
    if (!isResponseError(error) || error.status !== 404) throw error;
    await askForRepository();
    return { exists: false };
  }
};
