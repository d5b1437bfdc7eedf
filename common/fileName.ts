/** The last step of a path of any system. */
export const getFileName = (path: string): string => path.split(/[/\\]/).at(-1) ?? path;
