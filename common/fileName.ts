/** The last name of a path of any system: of a file as well as of a folder. */
export const getFileName = (path: string): string => path.split(/[/\\]/).findLast((name) => name !== '') ?? path;

/** Whether every system can have a file of that name. */
export const isFileName = (name: string): boolean => name.trim() !== '' && !/[<>:"/\\|?*\p{Cc}]/u.test(name);

/** A name or a path without the date and the time in it, since a dump may get a new one every night. */
export const withoutDate = (name: string): string => name.replace(/\d(?:[-_.:T ]?\d){5,}/g, '');

/** The folders that a path of a repository leads through, from the outermost on. */
export const listFoldersAbove = (path: string): readonly string[] => {
  const steps = path.split('/').slice(0, -1);
  return steps.map((_, index) => steps.slice(0, index + 1).join('/'));
};

/** A name as one step of a path that every system allows, since files travel. */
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
