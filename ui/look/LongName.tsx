import type { ReactNode } from 'react';
import { splitLongName } from '../../common/splitLongName.ts';

export interface LongNameProps {
  readonly name: string;
  /** Marks what was found in a part of the name, which begins at an index of the whole. */
  readonly mark?: (part: string, start: number) => ReactNode;
  /** Where the first match is. It stays in sight, and letters around it are left out. */
  readonly match?: { readonly start: number; readonly end: number } | undefined;
}

/** Names of files, branches and relationships often differ only at their ends, so a long one is cut in the middle. */
export const LongName = ({ name, mark = (text) => text, match }: LongNameProps) => {
  const parts = splitLongName(name);
  if (!parts) return mark(name, 0);
  if (match) {
    return (
      <span className="long-name around-match">
        <span className="name">{mark(name.slice(0, match.start), 0)}</span>
        <span>{mark(name.slice(match.start, match.end), match.start)}</span>
        <span className="name">{mark(name.slice(match.end), match.end)}</span>
      </span>
    );
  }

  const [start, end] = parts;
  return (
    <span className="long-name">
      <span className="name">{mark(start, 0)}</span>
      <span className="name-end">
        <span>{mark(end, start.length)}</span>
      </span>
    </span>
  );
};
