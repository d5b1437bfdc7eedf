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
  /** Whether a person is still filling in what they have just added. Meanwhile, missing values aren't shown as wrong. */
  readonly isBegun?: boolean;
}

export const PaneContext = createContext<PaneContextValue | undefined>(undefined);

export const usePane = (): PaneContextValue => {
  const pane = useContext(PaneContext);
  if (!pane) throw new Error('Properties are drawn in a pane that says whose they are');
  return pane;
};

/** The props of what stands between other properties with a heading of its own. */
export interface SectionProps {
  readonly owner: Owner;
  readonly descriptor: PropertyDescriptor;
  readonly value: unknown;
  readonly isDisabled: boolean;
  readonly tooltip: string;
}

interface ShownProblem extends PropertyProblem {
  /** The id of the element that shows the message. */
  readonly id: string;
}

/** What every input of a property is given. */
export interface InputProps extends SectionProps {
  /** The id of the element that the label belongs to. */
  readonly inputId: string;
  readonly problem: ShownProblem | undefined;
  readonly onChange: (value: unknown) => void;
  /** Called while a person types, so that the value can be checked; with undefined when it is the stored one again. */
  readonly onType: (value: unknown) => void;
}
