import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field } from '../../model/field.ts';
import { getProperty, isBlank } from '../../model/objects.ts';
import { listFields } from '../../model/treeWalks.ts';
import { getName } from '../items/idToNames.ts';

/**
 * The names of what a field has lost with its old type: fields inside of it, and whole blocks such as an identity. Limits
 * and sizes aren't named, since every type has its own.
 */
export const listLostWithType = (target: TargetConfigs, before: Field, after: Field): readonly string[] => {
  const kept = new Set([...listFields(after)].map(({ id }) => id));
  const fields = [...listFields(before)].filter(({ id }) => !kept.has(id)).map(getName);
  const blocks = getConfigStructureByItemAndCategory({ target, item: before, category: 'field' }).map(
    ({ fieldKeyword = '', fieldName = fieldKeyword, structure }) =>
      structure && !isBlank(getProperty(before, fieldKeyword)) && isBlank(getProperty(after, fieldKeyword))
        ? fieldName
        : '',
  );
  return [...new Set([...fields, ...blocks])].filter(Boolean);
};
