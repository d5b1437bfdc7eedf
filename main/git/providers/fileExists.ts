import { isResponseError } from '../../http/responses.ts';

/** If the person can't read the repository, that is reported, and not that the file is missing. */
export const checkFileExists = async (
  askForFile: () => Promise<unknown>,
  askForRepository: () => Promise<unknown>,
): Promise<{ readonly exists: boolean }> => {
  try {
    await askForFile();
    return { exists: true };
  } catch (error) {
    // A busy server says nothing about the file. If it were taken for missing, it would be written over.
    if (!isResponseError(error) || error.status !== 404) throw error;
    await askForRepository();
    return { exists: false };
  }
};
