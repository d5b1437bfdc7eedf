/** The system names its own call and a code, where a person needs to know what stands in the way, and where. */
export const explainSystemErrors = (message: string): string =>
  message
    .replace(/\bENOSPC: [^,'\n]+, \w+\b(?! ')/g, 'The disk is full.')
    .replace(/\b(E[A-Z]{3,}): [^,'\n]+, (\w+) '([^'\n]*)'(?: -> '([^'\n]*)')?/g, (whole, ...parts: string[]) => {
      // `replace` hands over the four groups first, then the offset and the whole text, which are
      // left out here.
      const [code = '', call = '', path = '', newPath] = parts;
      // Where a call has two paths, as in `rename 'a' -> 'b'`, the second one is named.
      const place = newPath ?? path;
      // A code without an explanation, or an explanation that answers nothing, leaves the system's
      // words as they are.
      return explanations[code]?.(place, call) ?? whole;
    });

type Explain = (path: string, call: string) => string | undefined;

const refuse: Explain = (path, call) =>
  call === 'mkdir'
    ? `This folder can't be made, since nobody but its owner may write there: ${path}`
    : `Your permissions on this file or its folder don't suffice: ${path}`;

const explanations: Readonly<Record<string, Explain>> = {
  EACCES: refuse,
  EPERM: refuse,
  ENOENT: (path) => `There is no such file or folder: ${path}`,
  EROFS: (path) => `Nothing can be written to this disk: ${path}`,
  ENOSPC: (path) => `The disk is full: ${path}`,
  ENOTDIR: (path) => `A file is in the place of a folder: ${path}`,
  // For other calls it isn't known what is in the way, so they get no explanation.
  EEXIST: (path, call) => (call === 'mkdir' ? `A file is in the place of this folder: ${path}` : undefined),
  ENAMETOOLONG: (path) => `This name is too long: ${path}`,
};
