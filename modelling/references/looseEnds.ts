import type { Field, TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { listTrees } from '../../model/modelParts.ts';
import { textOrEmpty } from '../../model/objects.ts';
import { getFieldPaths } from '../../model/relationship.ts';
import type { View } from '../../model/view.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { indexFields } from '../fieldIndex.ts';
import { getName } from '../items/idToNames.ts';
import { isReference, isThere } from '../navigation.ts';
import { listPartsWithoutField } from './lostUses.ts';
import { getReferenceNames, namedHere } from './referenceNames.ts';

/**
 * The names of keys, indexes, relationships, references and views that lead to what the model doesn't have. No edit and
 * no merge leaves any. But git may have joined the lines of two versions, one of which has deleted what the other names.
 */
export const listLooseEnds = ({ target, model }: ModelOfTarget): readonly string[] => {
  const { collections = [], views = [], relationships = [] } = model;
  const isLoose = ({ refType, refIdPath }: Field): boolean =>
    refType !== undefined && refIdPath !== undefined && namedHere.includes(refType) && !isThere(model, refIdPath);
  const found = [
    ...collections.flatMap((entity) => listPartsWithoutField({ target, model }, entity)),
    ...relationships
      .filter(({ parentField, childField }) =>
        [...getFieldPaths(parentField), ...getFieldPaths(childField)].some((path) => !isThere(model, path)),
      )
      .map(getName),
    ...listTrees(model).flatMap((owner) =>
      [...indexFields(owner).values()].flatMap(({ field }) =>
        isReference(field) && isLoose(field) ? `${getName(owner)}.${getName(field)}` : [],
      ),
    ),
    ...views.filter((view) => hasOldName(model, view)).map(getName),
  ];
  return [...new Set(found)];
};

/** Whether a query has a name from before a renaming, which the view's fields still know. */
const hasOldName = (model: Model, { properties = [], ...view }: View): boolean => {
  const words = listWords(`${textOrEmpty(view.selectStatement)} ${textOrEmpty(view.pipeline)}`);
  const has = (name: string): boolean => [...listWords(name)].every((word) => words.has(word));
  return (
    words.size > 0 &&
    properties.some(({ $ref, refIdPath }: TreeItem) => {
      const now = refIdPath && isThere(model, refIdPath) ? getReferenceNames(model, refIdPath) : [];
      const former = textOrEmpty($ref).split('/').slice(-now.length);
      return now.some((name, place) => former[place] && former[place] !== name && has(former[place]) && !has(name));
    })
  );
};

const listWords = (text: string): ReadonlySet<string> => new Set(text.toLowerCase().match(/[\p{L}\p{N}_]+/gu));
