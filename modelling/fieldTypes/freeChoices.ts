import { canBeMoreThanOneSameChoice, checkFeature } from '../../config/features/features.ts';
import type { ChoiceKind } from '../../model/field.ts';
import { getItemByPath } from '../navigation.ts';
import { isChoice } from './fieldTypes.ts';
import type { FieldPlace } from './nesting.ts';

/** For each kind of choice, whether the item at a path can get one. In most targets it can have one of each kind. */
export const getAvailabilityOfOption = ({
  target,
  model,
  path,
}: FieldPlace): { readonly choiceItem: (choice: ChoiceKind) => boolean } => {
  const { properties = [] } = getItemByPath(model, path) ?? {};
  const taken = new Set(
    (canBeMoreThanOneSameChoice(target) ? [] : properties).filter(isChoice).map(({ choice }) => choice),
  );

  return { choiceItem: (choice) => !checkFeature(target, 'disableChoices') && !taken.has(choice) };
};
