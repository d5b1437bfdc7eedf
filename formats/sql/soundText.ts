import { rememberLast } from '../../common/memoize.ts';
import { beginsStatement, endOfMatch, isFirstOnLine } from './lexemes.ts';
import { createPartFinder, endOfData, type QuotedPart } from './quotedParts.ts';

export interface SoundText {
  readonly script: string;
  /** What was passed over, and where it begins. Lines are those of the given script. */
  readonly faults: readonly TextFault[];
}

export interface TextFault {
  readonly offset: number;
  readonly what: string;
  /** Whether the script ends too early, as an export does that was cut off. `what` is a sentence then. */
  readonly breaksOff?: true;
}

/**
 * Repairs what would cost a script tables, whatever its dialect. Invisible characters become blanks, and lines that are
 * no SQL go. A quote or a comment that is never closed ends before the next line that begins a statement. All lines keep
 * their numbers. The last statement goes if it isn't whole. A script is looked through several times, so the last result is kept.
 */
export const repairText = rememberLast((given: string, typeOfDb: string): SoundText => {
  const plain = withPlainBlanks(given, typeOfDb);
  const missingEnd = findMissingEnd(given);
  const sound = endAllParts(plain, typeOfDb);
  const offset = missingEnd ? (sound.openAt ?? sound.brokenAt) : sound.brokenAt;
  if (offset !== undefined) {
    const { script, faults } = endAllParts(plain.slice(0, offset), typeOfDb);
    return { script, faults: [...faults, { offset, what: 'The file breaks off in this statement.', breaksOff: true }] };
  }
  if (!missingEnd) return sound;
  const what = `The file breaks off here: the last line of such a dump is "${missingEnd}".`;
  return { ...sound, faults: [...sound.faults, { offset: given.length, what, breaksOff: true }] };
});

/**
 * The last line of a dump, if the script is one and lacks that. Most of a dump are comments and short statements, so it
 * may also break off where no bracket and no quote is open.
 */
const findMissingEnd = (script: string): string | undefined =>
  endsOfDumps.find(([begin, end]) => {
    const mark = script.lastIndexOf(begin);
    return mark >= 0 && isFirstOnLine(script, mark) && script.indexOf(end, mark) < 0;
  })?.[1];

const endsOfDumps = [
  ['-- PostgreSQL database dump', '-- PostgreSQL database dump complete'],
  ['-- PostgreSQL database cluster dump', '-- PostgreSQL database cluster dump complete'],
  ['-- MySQL dump ', '-- Dump completed'],
  ['-- MariaDB dump ', '-- Dump completed'],
] as const;

const endAllParts = (script: string, typeOfDb: string): EndedText => {
  const once = endOpenParts(script, { typeOfDb, isOpen: false });
  // An odd quote turns texts into code and code into texts, up to the end of the script.
  return once.isOpen ? endOpenParts(script, { typeOfDb, isOpen: true }) : once;
};

const withPlainBlanks = (script: string, typeOfDb: string): string => {
  if (!invisible.test(script)) return script;
  const findPart = createPartFinder(script, typeOfDb);
  const pieces: string[] = [];
  let at = 0;
  while (at < script.length) {
    const { start = script.length, end = script.length } = findPart(at) ?? {};
    pieces.push(script.slice(at, start).replaceAll(invisibleRun, (run) => ' '.repeat(run.length)));
    pieces.push(script.slice(start, end || script.length));
    at = end || script.length;
  }
  return pieces.join('');
};

const blanks = String.raw`\u00a0\u00ad\u1680\u180e\u2000-\u200b\u200e\u200f\u202f\u205f\u2060\u3000\ufeff`;
const invisible = new RegExp(`[${blanks}]`);
const invisibleRun = new RegExp(`[${blanks}]+`, 'g');

interface Ending {
  readonly typeOfDb: string;
  /** Whether a quote is known to be missing. */
  readonly isOpen: boolean;
}

interface EndedText extends SoundText {
  readonly isOpen: boolean;
  /** Where the last statement begins, if it has no semicolon. */
  readonly openAt?: number | undefined;
  /** The same if the script ends within its brackets, a quote or a comment. */
  readonly brokenAt?: number | undefined;
}

const endOpenParts = (script: string, { typeOfDb, isOpen }: Ending): EndedText => {
  const findPart = createPartFinder(script, typeOfDb);
  const faults: TextFault[] = [];
  const pieces: string[] = [];
  let copied = 0;
  let isMissing = false;
  let openPart: QuotedPart | undefined;
  /** Behind the last semicolon. */
  let ended = 0;
  const findEndOfConflict = createConflictFinder(script);
  let at = 0;
  for (let part = findPart(0); part;) {
    const { start, end, foreign, closing } = part;
    ended = findLastEnd(script, at, start) || ended;
    let next = end;
    if (foreign !== undefined) {
      next = findEndOfConflict(foreign, start) || end;
      faults.push({ offset: start, what: next > end ? 'The second version in a conflict' : `The line "${foreign}"` });
      pieces.push(script.slice(copied, start), script.slice(start, next).replaceAll(/[^\n]/g, ''));
      copied = next;
    } else if (!isClosed(script, part, isOpen)) {
      isMissing ||= closing.length === 1;
      next = findStatement(script, part);
      if (!next) {
        openPart = part;
        break;
      }
      ended = next;
      const lineEnd = script.lastIndexOf('\n', next);
      faults.push({
        offset: start,
        what: `What follows ${closing === '*/' ? 'a comment' : 'a quote'} that is never closed`,
      });
      pieces.push(script.slice(copied, lineEnd), `${closing};`);
      copied = lineEnd;
    } else if (closing === endOfData && !findStatement(script, { ...part, end: 0 }) && script.slice(end).trim()) {
      openPart = part;
      break;
    }
    at = next;
    part = findPart(next);
  }
  if (!openPart) ended = findLastEnd(script, at, script.length) || ended;
  const rest = readRest(script, { ended, openPart, findPart });
  return { script: [...pieces, script.slice(copied)].join(''), faults, isOpen: isMissing, ...rest };
};

/** Behind the last semicolon of a piece of code. 0 if it has none. */
const findLastEnd = (script: string, start: number, end: number): number => {
  const place = script.slice(start, end).lastIndexOf(';');
  return place < 0 ? 0 : start + place + 1;
};

interface Rest {
  readonly ended: number;
  readonly openPart: QuotedPart | undefined;
  readonly findPart: ReturnType<typeof createPartFinder>;
}

/** Looks at the last statement. The one before may have ended without a semicolon. */
const readRest = (script: string, { ended, openPart, findPart }: Rest): Pick<EndedText, 'openAt' | 'brokenAt'> => {
  const last = openPart?.start ?? script.length;
  let begun: number | undefined;
  let depth = 0;
  for (let at = ended; at < last;) {
    const { start, end } = findPart(at) ?? { start: last, end: last };
    const code = script.slice(at, Math.min(start, last));
    if (begun === undefined && code.trim()) begun = at + code.search(/\S/);
    for (const { 0: mark, index } of code.matchAll(/[()]|^[ \t]*(?=[a-z/])/gim)) {
      const place = at + index + mark.length;
      if (mark === '(') depth += 1;
      else if (mark === ')') depth = Math.max(0, depth - 1);
      else if (
        beginsStatement(script, place) ||
        (isFirstOnLine(script, place) && endOfMatch(batchEnd, script, place))
      ) {
        begun = place;
        depth = 0;
      }
    }
    at = Math.max(end, start + 1);
  }
  if (depth === 0 && openPart?.closing === '*/') return { openAt: begun, brokenAt: openPart.start };
  return { openAt: begun, brokenAt: openPart || depth > 0 ? (begun ?? last) : undefined };
};

const batchEnd = /(?:go|\/)[ \t]*\r?$/imy;

/**
 * Creates a function that takes the marks of a merge in their order. It finds where the second version ends that the merge
 * has left inside of a statement, whose columns would otherwise stand twice. 0 between statements, where both sides may have
 * added some.
 */
const createConflictFinder = (script: string) => {
  let isInStatement = false;
  const lastEnd = script.lastIndexOf('\n>>>>>>>');
  return (mark: string, at: number): number => {
    if (mark === '<<<<<<<') isInStatement = /[^;]$/.test(script.slice(Math.max(0, at - 1000), at).trimEnd());
    if (mark !== '=======' || !isInStatement || lastEnd < at) return 0;
    isInStatement = false;
    return script.indexOf('\n>>>>>>>', at);
  };
};

/** A real text may hold statements. Behind one that only seems to be closed, the next text begins. */
const isClosed = (script: string, part: QuotedPart, isOpen: boolean): boolean => {
  const { end, closing } = part;
  if (!end) return false;
  if (closing.length !== 1 || !findStatement(script, part)) return true;
  if (/[\p{L}\p{N}_]/u.test(script.charAt(end))) return false;
  const [restOfLine = ''] = script.slice(end, end + 1000).split('\n', 1);
  return !isOpen || restOfLine.split(closing).length % 2 === 1;
};

/** The first statement that begins in a line of the part, or behind it if it has no end. 0 if there is none. */
const findStatement = (script: string, { start, end }: QuotedPart): number => {
  const last = end || script.length;
  for (let line = script.indexOf('\n', start); line >= 0 && line < last; line = script.indexOf('\n', line + 1)) {
    const at = endOfMatch(blanksOfLine, script, line + 1) || line + 1;
    if (at < last && (beginsStatement(script, at) || (isFirstOnLine(script, at) && endOfMatch(rowHead, script, at)))) {
      return at;
    }
  }
  return 0;
};

const blanksOfLine = /[ \t]+/y;
const rowHead = /insert\s{1,99}into\s{1,99}\S/iy;
