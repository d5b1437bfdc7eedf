import { findRepeats, type Part } from './repeats.ts';

/**
 * Large messages cross in portions, each small enough to be written and read between two pictures of the screen.
 * A portion is one step of rebuilding the value; a value that is small enough takes one step. What a long text has in
 * common with an earlier one, as versions of a file have nearly all, doesn't cross again.
 */
type Portion =
  | { readonly whole: unknown }
  | { readonly open: 'list' | 'record' | 'text'; readonly at?: string | undefined }
  | { readonly add: unknown }
  | { readonly close: true }
  | { readonly abandon: true };

const portionSize = 256 * 1024;

/** Longer texts cross as they are, each by itself: escaping them would take longer than sending them. */
const longestEscaped = 32 * 1024;

/** Marks a piece of text that stands as it is. */
const plainMark = '=';

/**
 * Throws at a value that JSON can't hold. What was written of it until then is taken back first.
 * @param crossed the same for all messages to one reader
 */
export function* writePortions(value: unknown, crossed: Crossed = {}): Generator<string> {
  try {
    for (const portion of isLarge(value) ? splitValue(value, undefined, crossed) : [{ whole: value }]) {
      const isPlain = 'add' in portion && typeof portion.add === 'string' && portion.add.isWellFormed();
      yield isPlain ? `${plainMark}${portion.add}` : JSON.stringify(portion);
    }
    crossed.isFormer = true;
  } catch (error) {
    yield forgetText(crossed);
    throw error;
  }
}

/** What both sides know of the texts that have crossed. */
export interface Crossed {
  /** The first long text of a message. It is kept until another message has one, or until it is forgotten. */
  firstText?: string | undefined;
  /** Whether that message is complete. */
  isFormer?: boolean;
}

/** Returns the portion by which the other side forgets the text as well. */
export const forgetText = (crossed: Crossed): string => {
  crossed.firstText = undefined;
  return JSON.stringify({ abandon: true } satisfies Portion);
};

function* splitValue(value: unknown, at: string | undefined, crossed: Crossed): Generator<Portion> {
  if (typeof value === 'string') {
    yield { open: 'text', at };
    yield* groupParts(findRepeats(value, crossed.firstText));
    rememberFirstText(value, crossed);
  } else if (Array.isArray(value)) {
    yield { open: 'list', at };
    yield* group(value.entries(), (members) => members.map(([, member]) => member), crossed);
  } else {
    yield { open: 'record', at };
    yield* group(Object.entries(value as object), (members) => Object.fromEntries(members), crossed);
  }
  yield { close: true };
}

function* groupParts(parts: Iterable<Part>): Generator<Portion> {
  let small: Part[] = [];
  for (const part of parts) {
    const isLong = typeof part === 'string' && part.length > longestEscaped;
    if (!isLong) small.push(part);
    if (isLong ? small.length > 0 : small.length === 8) {
      yield { add: small };
      small = [];
    }
    if (isLong) yield { add: part };
  }
  if (small.length > 0) yield { add: small };
}

/** Versions of a file are compared with the first of them. */
const rememberFirstText = (text: string, crossed: Crossed): void => {
  if (text.length <= portionSize || !(crossed.firstText === undefined || crossed.isFormer)) return;
  crossed.firstText = text;
  crossed.isFormer = false;
};

/** Puts small members together until they fill a portion; a large one is taken apart in its place. */
function* group<Key extends string | number>(
  members: Iterable<[Key, unknown]>,
  join: (members: readonly [Key, unknown][]) => unknown,
  crossed: Crossed,
): Generator<Portion> {
  let waiting: [Key, unknown][] = [];
  let size = 0;
  for (const [key, member] of members) {
    const isLongText = typeof member === 'string' && member.length > longestEscaped;
    const memberSize = isLongText ? Infinity : roughSize(member, portionSize);
    if (size + memberSize > portionSize && waiting.length > 0) {
      yield { add: join(waiting) };
      waiting = [];
      size = 0;
    }
    if (typeof key === 'number' && isPortion(member, crossed)) {
      yield { add: member };
    } else if (memberSize > portionSize) {
      yield* splitValue(member, String(key), crossed);
    } else {
      waiting.push([key, member]);
      size += memberSize;
    }
  }
  if (waiting.length > 0) yield { add: join(waiting) };
}

/** A model is written as a list of hundreds of such texts. Each is one message, not three. */
const isPortion = (value: unknown, { firstText, isFormer }: Crossed): boolean =>
  typeof value === 'string' &&
  value.length > longestEscaped &&
  value.length <= portionSize &&
  (firstText === undefined || isFormer === true);

const isLarge = (value: unknown): boolean => roughSize(value, portionSize) > portionSize;

/** About the characters that the value takes as text. Stops counting soon after the limit. */
const roughSize = (value: unknown, limit: number): number => {
  if (typeof value === 'string') return value.length + 2;
  if (typeof value !== 'object' || value === null) return 6;
  let size = 2;
  if (Array.isArray(value)) {
    for (const member of value) {
      size += 1 + roughSize(member, limit - size);
      if (size > limit) break;
    }
    return size;
  }
  for (const key in value) {
    size += key.length + 4 + roughSize((value as Record<string, unknown>)[key], limit - size);
    if (size > limit) break;
  }
  return size;
};

/** What portions have begun and not yet finished. The pieces of a text are put together at its end. */
interface Opened {
  /** Its key in the record around it. */
  readonly at: string | undefined;
  readonly content: Record<string, unknown> | unknown[];
  readonly isText: boolean;
}

/** Takes portions one after the other and answers with the value that the last of them completes. */
export const createPortionReader = (): ((text: string) => { readonly value: unknown } | undefined) => {
  const open: Opened[] = [];
  const crossed: Crossed = {};

  const attach = (value: unknown, at: string | undefined) => {
    const parent = open.at(-1);
    if (!parent) {
      crossed.isFormer = true;
      return { value };
    }
    if (Array.isArray(parent.content)) (parent.content as unknown[]).push(value);
    else define(parent.content, at ?? '', value);
    return undefined;
  };

  const repeat = ([start, end]: Exclude<Part, string>): string => {
    // An empty text in its place would be a lost part of somebody's model.
    if (crossed.firstText === undefined) throw new Error('A portion repeats a text that never crossed');
    return crossed.firstText.slice(start, end);
  };

  return (text) => {
    const portion: Portion = text.startsWith(plainMark) ? { add: text.slice(1) } : (JSON.parse(text) as Portion);
    if ('whole' in portion) return { value: portion.whole };
    if ('abandon' in portion) {
      open.length = 0;
      crossed.firstText = undefined;
      return undefined;
    }
    if ('open' in portion) {
      open.push({ at: portion.at, content: portion.open === 'record' ? {} : [], isText: portion.open === 'text' });
      return undefined;
    }
    if ('close' in portion) {
      const closed = open.pop();
      if (!closed) throw new Error('A portion closes what was never opened');
      if (!closed.isText) return attach(closed.content, closed.at);
      const text = (closed.content as string[]).join('');
      rememberFirstText(text, crossed);
      return attach(text, closed.at);
    }
    const { content, isText } = open.at(-1) ?? { content: [], isText: false };
    if (isText) {
      const parts = typeof portion.add === 'string' ? [portion.add] : (portion.add as readonly Part[]);
      for (const part of parts) (content as string[]).push(typeof part === 'string' ? part : repeat(part));
    } else if (Array.isArray(content)) {
      for (const item of typeof portion.add === 'string' ? [portion.add] : (portion.add as unknown[]))
        content.push(item as never);
    } else for (const [key, value] of Object.entries(portion.add as object)) define(content, key, value);
    return undefined;
  };
};

/** As JSON.parse does: a member called __proto__ is a member like any other. */
const define = (record: object, key: string, value: unknown) =>
  Object.defineProperty(record, key, { value, enumerable: true, configurable: true, writable: true });
