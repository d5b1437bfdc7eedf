/**
 * Gives things names in folders. Whatever a thing is called, its name is one step of a path on every system, since
 * files travel; and no two in a folder are the same, not even to a disk that ignores case.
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

export const cleanFileName = (name: string): string => {
  const plain = shorten(name.toWellFormed().replace(/[<>:"/\\|?*\p{Cc}\p{Bidi_Control}\u2028\u2029]/gu, '_'))
    // A point in front hides a file, or leads out of the folder. Windows drops points and blanks at the end.
    .replace(/^\.+|[. ]+$/g, (run) => '_'.repeat(run.length));

  return reservedOnWindows.test(plain) ? `_${plain}` : plain || '_';
};

const reservedOnWindows = /^(con|prn|aux|nul|conin\$|conout\$|(com|lpt)[\d¹²³]) *(\.|$)/i;

/** Disks take 255 bytes; a number and an extension must still fit. */
const mostBytes = 200;

const shorten = (name: string): string =>
  name.length * 3 <= mostBytes
    ? name
    : new TextDecoder().decode(new TextEncoder().encode(name).subarray(0, mostBytes)).replace(/\uFFFD$/, '');

const fold = (path: string): string => path.normalize().toLowerCase();
