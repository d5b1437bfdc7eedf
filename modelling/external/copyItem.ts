import { atOnce } from '../../common/breathe.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import { getAssociatedId, type Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { omit, pick } from '../../model/objects.ts';
import { definitionOnlyKeys } from '../../model/propertyRoles.ts';
import { mapProperties } from '../../model/treeWalks.ts';
import { convertEntityToField, convertReferenceToAttributeByDefinition } from '../convert/references.ts';
import { getChildType } from '../fieldTypes/fieldTypes.ts';
import { renewIds } from '../items/duplicate.ts';
import { getName } from '../items/idToNames.ts';
import { resetCompositeKey } from '../keys/fieldKeys.ts';
import { getDefinitionByReference, isReference } from '../navigation.ts';
import { applyConversionAdapter } from '../polyglot/converting/convertModel.ts';
import { dissolveChoices } from '../polyglot/converting/dissolveChoices.ts';
import { fitFields } from '../polyglot/converting/fitFields.ts';
import { resolveEntityReferenceDiff } from '../references/polyglot.ts';
import { isCrossTargetReference, isExternalReference } from '../references/referenceKinds.ts';
import { fillReference, startUnfolding, type Unfolding } from '../references/resolveReferences.ts';
import { convertFieldTypes } from '../typeMapping/convertTypes.ts';
import type { ExternalFiles, ExternalModel } from './externalModel.ts';
import { locateInFile } from './findModelItem.ts';
import { getPathInFile } from './readModels.ts';
import { restoreIds } from './relativeIds.ts';

/** An item of another file. */
interface Origin {
  readonly file: ExternalModel;
  readonly item: TreeItem;
}

export interface Copy {
  readonly field: Field;
  /** Whether the item refers to itself. The copy ends where it would repeat. */
  readonly isCut: boolean;
}

interface CopyRequest extends Origin {
  /** The target of the model that takes the copy. */
  readonly target: TargetConfigs;
  readonly files: ExternalFiles;
  /** The id of the copy. The ids of its fields are made from it and from their ids in the file. */
  readonly id: Id;
  /** Whether an entity is to stand for it, so that its fields are columns, and no parts of one. */
  readonly isForEntity?: boolean;
}

/**
 * Copies an item of another file as a field with the content of everything that it refers to, through any number of
 * files, in the types of the target. Content of a missing file is taken from the copy that the referring file holds.
 */
export const copyExternalItem = ({ target, files, id, isForEntity = false, ...origin }: CopyRequest): Copy => {
  const notes = { isCut: false };
  const walk = { file: origin.file, files, notes, entered: startUnfolding() };
  const content = copyOrigin(origin, target, walk, isForEntity);
  const { item } = renewIds(content, { id, createId: (own) => getAssociatedId(own, id) });
  const [field = item] = mapProperties([resetCompositeKey(item)], (each) => omit(each, keysOfOwnModel));

  return { field, isCut: notes.isCut };
};

/** Properties of a field that only have a meaning in its own model. */
const keysOfOwnModel = [
  ...definitionOnlyKeys,
  'foreignCollection',
  'foreignField',
  'relationshipType',
  'compositePrimaryKey',
  'containerLevelKey',
  'partitionKey',
  'sortKey',
  'hasERDDivider',
  'sources',
  'error',
  'quorvelanMeta',
];

interface Walk {
  /** The file that is being copied from. */
  readonly file: ExternalModel;
  readonly files: ExternalFiles;
  readonly entered: Unfolding;
  readonly notes: { isCut: boolean };
}

const copyOrigin = ({ file, item }: Origin, target: TargetConfigs, outside: Walk, isForEntity = false): Field => {
  const walk = { ...outside, file };
  const own = toField(item, file);
  const field = isReference(own) ? expandReference(own, walk) : fill(own, item.id, walk);

  if (file.target === target) return field;

  const change = { from: file.target, to: target };
  const block = { id: '', type: 'definitions', properties: [field] } as const;
  const { definitions } = atOnce(
    dissolveChoices(change, { id: '', modelName: '', appTarget: file.target.target.link, definitions: block }),
  );
  const [plain = field] = definitions?.properties ?? [];
  const fit = (fields: readonly Field[]): readonly Field[] => {
    const entity = { id: field.id, collectionName: '', properties: convertFieldTypes(change, fields) };
    const model = { id: '', modelName: '', appTarget: target.target.link, collections: [entity] };
    return applyConversionAdapter(change, atOnce(fitFields(target, model))).collections?.[0]?.properties ?? [];
  };
  const typed = fit([plain]).find(({ id }) => id === plain.id) ?? plain;
  return isForEntity && plain.properties ? { ...typed, properties: fit(plain.properties) } : typed;
};

const toField = (item: TreeItem, { target, jsonData: model }: ExternalModel): Field => {
  const isOwner = [model.views, model.graphConnections].some((list) => indexById<TreeItem>(list).has(item.id));
  if (!('collectionName' in item) && !isOwner) return item as Field;

  const shown = resolveEntityReferenceDiff({ model, reference: item });
  const entity = { ...shown, ...pick(item, ['id', 'code']), collectionName: getName(item) } as Entity;
  const type = getChildType(target, entity.type === 'array' ? 'array' : 'document');
  return convertEntityToField({ target, entity, id: item.id, ...(type && { type }) });
};

const expandField = (field: Field, walk: Walk): Field => {
  if (isReference(field)) return expandReference(field, walk);

  const { properties } = field;
  return properties ? { ...field, properties: properties.map((child) => expandField(child, walk)) } : field;
};

const expandReference = (reference: Field, walk: Walk): Field => {
  const { file, entered } = walk;
  const { target, jsonData: model } = file;
  const become = (definition?: Definition) =>
    convertReferenceToAttributeByDefinition({ target, reference, definition });

  // References may lead to each other in a circle without a field in between.
  const key = `${file.filePath}>${reference.id}>${reference.ref}`;
  if (entered.keys.has(key)) {
    walk.notes.isCut = true;
    return become();
  }
  const passed = { ...walk, entered: { ...entered, keys: new Set([...entered.keys, key]) } };

  const stored = getDefinitionByReference(reference, model, 'shown');
  const isLinked = isExternalReference(reference) || isCrossTargetReference(reference, model);
  const origin = stored && isLinked ? findOrigin(stored, walk) : undefined;
  if (stored && origin) {
    // The differences of the reference contain the ids that the copy in its own file has.
    const fresh = restoreIds(stored, copyOrigin(origin, target, isReference(origin.item) ? passed : walk));
    const createId = (id: Id) => getAssociatedId(reference.id, id);
    // The differences may contain further references.
    return expandField(renewIds(become(fresh), { id: reference.id, createId }).item, walk);
  }

  const field = become(stored);
  return isReference(field) ? expandReference({ ...field, id: reference.id }, passed) : fill(field, stored?.id, walk);
};

const findOrigin = (definition: Definition, { file: holder, files }: Walk): Origin | undefined => {
  const file = files.models.get(getPathInFile(definition, holder));
  const item = file && locateInFile(file, definition)?.item;
  return item && { file, item };
};

/** Different files may hold copies with the same ids, so a definition is identified by its file and its id. */
const fill = (field: Field, definitionId: Id | undefined, walk: Walk): Field => {
  const filled = fillReference({
    field,
    children: field.properties,
    key: `${walk.file.filePath}#${definitionId}`,
    entered: walk.entered,
    expandChild: (child, entered) => expandField(child, { ...walk, entered }),
  });
  if (filled.properties?.length !== field.properties?.length) walk.notes.isCut = true;
  return filled;
};
