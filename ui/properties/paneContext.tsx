import { createContext, useContext, type ComponentType } from 'react';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import type { Owner } from './owner.ts';
import type { PropertyProblem } from './problems.ts';
import type { ShownItem } from './shownItem.ts';

export interface PropertiesProps {
  readonly owner: Owner;
  readonly descriptors: readonly PropertyDescriptor[];
}

interface PaneContextValue extends ShownItem {
  /** Draws a list of properties. Rows and blocks hold such lists themselves. */
  readonly Properties: ComponentType<PropertiesProps>;
  /** A person is still filling in what they have just added: that something is missing is no news to them. */
  readonly isBegun?: boolean;
}

export const PaneContext = createContext<PaneContextValue | undefined>(undefined);

export const usePane = (): PaneContextValue => {
  const pane = useContext(PaneContext);
  if (!pane) throw new Error('Properties are drawn in a pane that says whose they are');
  return pane;
};

/** What stands between other properties with a heading of its own. */
export interface SectionProps {
  readonly owner: Owner;
  readonly descriptor: PropertyDescriptor;
  readonly value: unknown;
  readonly isDisabled: boolean;
  readonly tooltip: string;
}

interface ShownProblem extends PropertyProblem {
  /** Of the element that says it. */
  readonly id: string;
}

/** What every input of a property is given. */
export interface InputProps extends SectionProps {
  /** Of the element that the label belongs to. */
  readonly inputId: string;
  readonly problem: ShownProblem | undefined;
  readonly onChange: (value: unknown) => void;
  /** While a person types, so that the value can be judged; nothing when it is the stored one again. */
  readonly onType: (value: unknown) => void;
}
