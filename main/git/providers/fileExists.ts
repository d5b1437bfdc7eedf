/** Whoever can't read the repository hears that, and not that the file is missing. */
export const checkFileExists = async (
  askForFile: () => Promise<unknown>,
  askForRepository: () => Promise<unknown>,
): Promise<{ readonly exists: boolean }> => {
  try {
    await askForFile();
    return { exists: true };
  } catch {
    await askForRepository();
    return { exists: false };
  }
};
