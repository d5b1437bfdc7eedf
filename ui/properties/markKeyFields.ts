import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { isRecord } from '../../model/objects.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { changeField } from '../../modelling/edits/fieldTree.ts';
import { textOf, type Values } from './owner.ts';

interface MarkedFields {
  readonly model: Model;
  /** The properties of the entity. */
  readonly descriptors: readonly PropertyDescriptor[];
  /** The entity as it was, and as it is in the model now. */
  readonly before: TreeItem;
  readonly entity: TreeItem;
}

/**
 * Some properties of a key are noted in its fields, too: `setFieldPropertyBy` names the list of them. A field keeps the
 * note as long as one of the keys that it is part of gives it.
 */
export const markKeyFields = ({ model, descriptors, before, entity }: MarkedFields): Model =>
  findRules(descriptors).reduce((changed, rule) => {
    const [old, now] = [readMarks(before, rule), readMarks(entity, rule)];
    const ids = [...new Set([...old.keys(), ...now.keys()])].filter((id) => old.get(id) !== now.get(id));

    return ids.reduce((each, id) => {
      const path = indexFields(entity).get(id)?.path;
      return path ? changeField(each, path, (field) => ({ ...field, [rule.keyword]: now.get(id) ?? false })) : each;
    }, changed);
  }, model);

interface Rule {
  readonly group: string;
  readonly keyList: string;
  readonly keyword: string;
}

const findRules = (descriptors: readonly PropertyDescriptor[]): readonly Rule[] =>
  descriptors.flatMap(({ fieldKeyword: group = '', structure = [] }) =>
    structure.flatMap(({ fieldKeyword: keyword, setFieldPropertyBy: keyList }) =>
      keyword && keyList ? [{ group, keyList, keyword }] : [],
    ),
  );

const readMarks = (item: TreeItem, { group, keyList, keyword }: Rule): ReadonlyMap<Id, unknown> =>
  new Map(
    listOf(item[group])
      .filter((row) => row[keyword])
      .flatMap((row) => listOf(row[keyList]).map(({ keyId }) => [textOf(keyId), row[keyword]] as const)),
  );

const listOf = (value: unknown): readonly Values[] => (Array.isArray(value) ? value.filter(isRecord) : []);
