/*
 * Words the tooltips of a property's add and delete buttons, with the target and context of the
 * pane and a verb from the target's texts.
 */
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { Owner } from './owner.ts';
import { usePane } from './paneContext.tsx';
import { getInputTooltip } from './tooltips.ts';

const verbs = { add: 'TOOLTIPS___ADD', delete: 'TOOLTIPS___DELETE' } as const;

/** What the buttons of a property do, in its own words: "Add index". */
export const useControlText = (owner: Owner, descriptor: PropertyDescriptor): ((place: 'add' | 'delete') => string) => {
  const { context, selection } = usePane();
  // `isDisabled` isn't passed, so no reason for a disabled button is looked up.
  return (place) =>
    getInputTooltip({
      descriptor,
      values: owner.values,
      context,
      place,
      prefix: getTargetText(selection.target, verbs[place]),
    });
};
