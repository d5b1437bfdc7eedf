import type { ReactNode } from 'react';
import { splitLongName } from '../../common/splitLongName.ts';

export interface LongNameProps {
  readonly name: string;
  /** Marks what was found in a part of the name, which begins at an index of the whole. */
  readonly mark?: (part: string, start: number) => ReactNode;
}

/** Names of files, branches and relationships often differ only at their ends, so a long one is cut in the middle. */
export const LongName = ({ name, mark = (text) => text }: LongNameProps) => {
  const parts = splitLongName(name);
  if (!parts) return mark(name, 0);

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
