import { getOptionValue } from '../../config/descriptors/search.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getProperty, omit } from '../../model/objects.ts';

type Values = Readonly<Record<string, unknown>>;

const actionKeywords = ['relationshipOnDelete', 'relationshipOnUpdate'];

/** The properties of a foreign key besides its fields. */
export const keyActionKeywords = [...actionKeywords, 'relationshipMatch'];

/** The actions by which a change in the parent empties the columns of the child. */
export const listEmptyingActions = (relationship: object): readonly string[] =>
  actionKeywords.filter((keyword) => getProperty(relationship, keyword) === 'SET NULL');

/** Actions that refuse a change. Databases without RESTRICT have the other one. */
const refusals: readonly unknown[] = ['RESTRICT', 'NO ACTION'];

/**
 * Converts a relationship's actions on deletes and updates for the target. Those that it doesn't support are removed.
 */
export const fitKeyActions = <Given extends Values>(target: TargetConfigs, values: Given): Given => {
  const descriptors = getConfigStructureByItemAndCategory({ target, item: {}, category: 'relationship' });
  return actionKeywords.reduce<Values>((fitted, keyword) => {
    const { options = [] } = descriptors.find(({ fieldKeyword }) => fieldKeyword === keyword) ?? {};
    const offered = options.map(getOptionValue);
    const value = fitted[keyword];
    if (!value || offered.length === 0 || offered.includes(value)) return fitted;

    const refusal = refusals.includes(value) && offered.find((option) => refusals.includes(option));
    return refusal ? { ...fitted, [keyword]: refusal } : omit(fitted, [keyword]);
  }, values) as Given;
};
