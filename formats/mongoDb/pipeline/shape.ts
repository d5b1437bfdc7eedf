import { parseMarkedJson } from '../../../common/bson/longNumbers.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import type { Field, TreeItem } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import { isRecord } from '../../../model/objects.ts';
import { getNameInDatabase } from '../../../modelling/items/idToNames.ts';
import { isMember } from '../../../modelling/keys/documentPaths.ts';
import { getDefinitionByReference, getItemByPath, isReference } from '../../../modelling/navigation.ts';
import { showField } from '../../../modelling/views/shownFields.ts';

/** The documents at one point of a pipeline, as the fields that a view would have there. */
export type Shape = readonly Field[];

export type Stage = Readonly<Record<string, unknown>>;

export interface Surroundings {
  readonly target: TargetConfigs;
  readonly model: Model;
}

/** Returns nothing if the text isn't a list of stages. A single stage is accepted, too. */
export const parseStages = (pipeline: unknown): readonly Stage[] | undefined => {
  if (!pipeline || (typeof pipeline === 'string' && !pipeline.trim())) return [];

  const stages = [parseMarkedJson(pipeline)].flat();
  return stages.every(isRecord) ? stages : undefined;
};

/**
 * References to all named fields of the entity or field at this path, also to those inside of array items and choices.
 */
export const showMembers = (model: Model, path: IdPath, entered: IdPath = []): Shape => {
  const item = getItemByPath(model, path);
  const definition = item && isReference(item) ? getDefinitionByReference(item, model, 'shown') : undefined;
  if (definition) {
    return entered.includes(definition.id)
      ? []
      : showMembers(model, [...path, definition.id], [...entered, definition.id]);
  }

  const members = (item?.properties ?? []).flatMap((field) => {
    const refIdPath = [...path, field.id];
    if (!isMember(field)) return showMembers(model, refIdPath, entered);
    return field.isPatternField ? [] : showField(model, field, { refIdPath, name: field.name ?? '' });
  });
  return members.filter((member) => member === findMember(members, getNameInDatabase(member)));
};

/** The fields that a dot behind the field's name leads to. */
export const getMembers = (model: Model, field: Field | undefined): Shape =>
  field?.refIdPath
    ? showMembers(model, field.refIdPath)
    : (field?.properties ?? []).flatMap((child) => (isMember(child) ? child : getMembers(model, child)));

export const findMember = (shape: Shape, name: string): Field | undefined =>
  shape.find((field) => getNameInDatabase(field) === name);

/** The field itself, or the definition that it refers to. */
export const getContent = (model: Model, field: TreeItem | undefined, depth = 0): TreeItem | undefined =>
  field && isReference(field) && depth < 20
    ? getContent(model, getDefinitionByReference(field, model, 'shown'), depth + 1)
    : field;

export const isArrayField = (model: Model, field: TreeItem | undefined): boolean =>
  getContent(model, field)?.type === 'array';

/** The field that holds the `stage` of a lookup: the item of its array or, unwound, the field itself. */
export const findLookupDocument = (field: Field): Field | undefined =>
  [field, ...(field.properties ?? []).filter(({ arrayItem }) => arrayItem)].find((each) => each.isLookupRef);

/** Whether the value is a record of fields, without operators. */
export const isNested = (value: unknown): value is Stage =>
  isRecord(value) && !Object.keys(value).some((key) => key.startsWith('$'));

/** In a projection: whether it takes the field over. */
export const isFlag = (value: unknown): boolean => typeof value === 'number' || typeof value === 'boolean';

/** A projection that only says what it leaves out. */
export const isExclusion = (entries: Stage): boolean =>
  Object.values(entries).every((value) => (isNested(value) ? isExclusion(value) : isFlag(value) && !value));

/** The paths that a projection lists: `{ a: { b: 1 } }` gives "a.b". */
export const listPaths = (entries: Stage, above = ''): readonly string[] =>
  Object.entries(entries).flatMap(([key, value]) =>
    isNested(value) ? listPaths(value, `${above}${key}.`) : [above + key],
  );

/** The expression of a field that the view lists but its documents don't have. */
export const leftOut = '$$REMOVE';
