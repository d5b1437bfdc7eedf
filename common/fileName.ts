/** The last name of a path of any system: of a file as well as of a folder. */
export const getFileName = (path: string): string => path.split(/[/\\]/).findLast((name) => name !== '') ?? path;

/** The folders that a path of a repository leads through, from the outermost on. */
export const listFoldersAbove = (path: string): readonly string[] => {
  const steps = path.split('/').slice(0, -1);
  return steps.map((_, index) => steps.slice(0, index + 1).join('/'));
};
