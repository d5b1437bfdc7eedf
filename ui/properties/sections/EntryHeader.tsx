import type { ReactNode } from 'react';
import { deletableRow } from '../listRow.tsx';

interface EntryHeaderProps {
  readonly name: string;
  readonly isOpen: boolean;
  readonly onToggle: () => void;
  /** Undefined for an entry that has to stay. */
  readonly onDelete: (() => unknown) | undefined;
  /** Further buttons of the entry. */
  readonly children: ReactNode;
}

/** The line of one entry of a section, which opens and closes it. */
export const EntryHeader = ({ name, isOpen, onToggle, onDelete, children }: EntryHeaderProps) => (
  <div className="group-header" {...deletableRow(onDelete)}>
    <button type="button" className="tree-toggle" aria-expanded={isOpen} aria-label={name} onClick={onToggle} />
    <span className="name" title={name} onClick={onToggle}>
      {name}
    </span>
    <span className="push" />
    {children}
  </div>
);
