/*
 * Draws the line above a group or block: a toggle, the name with a star when the property is
 * required, an optional count, help and any buttons. It keeps no state; the section that uses it
 * passes in whether it is open.
 */
import type { ReactNode } from 'react';
import type { PropertyDescriptor } from '../../../config/descriptors/propertyDescriptor.ts';
import { HelpButton } from '../../frame/help/HelpButton.tsx';

interface SectionHeaderProps {
  readonly descriptor: PropertyDescriptor;
  readonly tooltip: string;
  readonly isOpen: boolean;
  /**
   * Called without arguments, so that the click event never reaches a toggle that also accepts the
   * wanted state.
   */
  readonly onToggle: () => void;
  /**
   * Zero is shown as well; only undefined leaves the number out.
   */
  readonly count?: number;
  /** Buttons, at the right. */
  readonly children?: ReactNode;
}

/** The heading of a group or a block, which opens and closes it. */
export const SectionHeader = ({ descriptor, tooltip, isOpen, onToggle, count, children }: SectionHeaderProps) => {
  const { fieldName = '', requiredProperty, helpUrl, helpInfo } = descriptor;
  return (
    <div className="group-header" title={tooltip}>
      <button
        type="button"
        className="tree-toggle"
        aria-expanded={isOpen}
        aria-label={fieldName}
        onClick={() => onToggle()}
      />
      <h3 className="name" onClick={() => onToggle()}>
        {fieldName}
        {requiredProperty && ' *'}
      </h3>
      {count !== undefined && <span className="count">{count}</span>}
      <HelpButton url={helpUrl} info={helpInfo} />
      <span className="push" />
      {children}
    </div>
  );
};
