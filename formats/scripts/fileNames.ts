import { cleanFileName } from '../../common/fileName.ts';

/**
 * Creates a function that gives objects names in folders. Each is a single step of a path on every system, since files
 * are moved between computers, and unique in its folder, even on a disk that ignores case.
 */
export const createNamer = (): ((folder: string, name: string, extension?: string) => string) => {
  const taken = new Set<string>();
  const lastNumbers = new Map<string, number>();

  return (folder, name, extension = '') => {
    const start = `${folder && `${folder}/`}${cleanFileName(name)}`;
    const end = extension && `.${cleanFileName(extension)}`;
    const wanted = fold(start + end);
    let number = lastNumbers.get(wanted) ?? 1;
    let path = start + end;
    while (taken.has(fold(path))) path = `${start} (${(number += 1)})${end}`;
    lastNumbers.set(wanted, number);
    taken.add(fold(path));

    return path;
  };
};

const fold = (path: string): string => path.normalize().toLowerCase();
