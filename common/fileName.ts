/** The last name of a path of any system: of a file as well as of a folder. */
export const getFileName = (path: string): string => path.split(/[/\\]/).findLast((name) => name !== '') ?? path;
