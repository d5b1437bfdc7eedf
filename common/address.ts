/** Whether it names something on the web, and no file of a computer. */
export const isAddress = (path: string): boolean => /^https?:\/\//i.test(path);
