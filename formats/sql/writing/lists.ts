import { commentInline, commentLines } from '../../writing/comments.ts';
import type { Statement, Switched } from './sqlObjects.ts';

// Lists that are valid SQL even if some of their members are comments.

export const commentIfDeactivated = (statement: string, { isActivated }: Switched): string =>
  isActivated ? statement : commentLines(statement, '-- ');

export const isActive = ({ isActivated }: Switched): boolean => isActivated;

export const listActiveNames = (parts: readonly (Switched & { readonly name: string })[]): readonly string[] =>
  parts.filter(isActive).map(({ name }) => name);

/** The content of a table's brackets, each element on its line. The last one that isn't a comment gets no comma. */
export const writeElements = (elements: readonly Statement[]): string => {
  const last = elements.findLastIndex(isActive);
  const lines = elements.map(
    (element, place) => `\n\t${commentIfDeactivated(element.statement, element)}${place < last ? ',' : ''}`,
  );
  return `(${lines.join('')}\n)`;
};

interface Listing<Member> {
  readonly write: (member: Member) => string;
  readonly separator?: string;
  /** If the whole statement becomes a comment, its parts don't have to. */
  readonly isParentActivated?: boolean;
}

/** Deactivated members come last, in one comment that includes their commas. */
export const writeKeyList = <Member extends Switched>(
  members: readonly Member[],
  { write, separator = ', ', isParentActivated = true }: Listing<Member>,
): string => {
  const active = members.filter(isActive).map(write).join(separator);
  const others = members.filter((member) => !member.isActivated).map(write);
  if (others.length === 0) return active;

  const rest = (active && separator) + others.join(separator);
  return isParentActivated ? `${active && `${active} `}${commentInline(inOneLine(rest))}` : active + rest;
};

/** The columns of a view, each on its line. */
export const viewColumnsToString = (columns: readonly Statement[], isParentActivated: boolean): string => {
  const join = (some: readonly Statement[]): string => some.map(({ statement }) => statement).join(',\n\t');
  const others = columns.filter((column) => !column.isActivated);
  if (!isParentActivated || others.length === 0) return join(columns);

  const active = join(columns.filter(isActive));
  return `${active && `${active}\n\t`}${commentInline(others.map(({ statement }) => inOneLine(statement)).join(',\n\t'))}`;
};

/** Some clients end a batch at a line with GO, also inside of a comment. */
const inOneLine = (text: string): string => text.replace(/[\r\n]/g, ' ');

/** `WITH (…)`, an option on each line. Nothing without options. */
export const writeOptions = (options: readonly string[], { opening = 'WITH', depth = 0 } = {}): string => {
  const written = options.filter((option) => option !== '');
  const line = `\n${'\t'.repeat(depth)}`;
  return written.length === 0 ? '' : `${opening} (${line}\t${written.join(`,${line}\t`)}${line})`;
};
