import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapFields, mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { convertReferenceToAttribute } from '../../modelling/convert/references.ts';
import { renewIds } from '../../modelling/items/duplicate.ts';
import { isReference, isThere } from '../../modelling/navigation.ts';

interface Merged {
  readonly target: TargetConfigs;
  readonly model: Model;
  /** Models in which lost definitions can be found. */
  readonly sources: readonly Model[];
}

/**
 * Where a definition wasn't taken, fields that refer to it get the content that they showed. Fields of views are
 * another matter: they go with what they show.
 */
export const settleReferences = ({ target, model, sources }: Merged): Model => {
  const resolve = (field: Field, passed: readonly Id[]): Field => {
    const { refIdPath = [], refType, ref = '' } = field;
    if (!isReference(field) || isThere(model, refIdPath)) return field;

    const block =
      refType === 'internal' ? indexById(model.collections).get(refIdPath[0] ?? '')?.definitions : undefined;
    if (block && indexById(block.properties).has(ref)) {
      return { ...field, refIdPath: [...refIdPath.slice(0, 1), block.id, ...refIdPath.slice(2)] };
    }
    const source = sources.find((each) => isThere(each, refIdPath)) ?? model;
    const content = renewIds(convertReferenceToAttribute(target, field, source), { id: field.id }).item;
    // A definition that contains itself has no end.
    if (passed.includes(ref)) return { ...content, properties: [] };
    return mapFieldsBelow(content, (below) => resolve(below, [...passed, ref]));
  };
  const isView = (item: TreeItem): boolean => indexById(model.views).has(item.id);

  return mapFields(model, (field, parent) => (isView(parent) ? field : resolve(field, [])));
};
