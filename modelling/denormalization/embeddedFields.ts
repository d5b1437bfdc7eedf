/*
 * Builds the fields that embedding adds to an entity: the document or array around the copies, and
 * the copies themselves. The code that walks the entities makes one set of free names for a level
 * and asks for the surrounding field, which calls back to have its content filled; each source
 * field is then copied on its own. Types are fitted last, on the outermost field, when everything
 * below it exists. The plan's model is only read, so removed keys and their relationships can
 * still be looked up in it.
 */
import { checkFeature } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, omit, pick, textOf } from '../../model/objects.ts';
import { noteKeys } from '../../model/propertyRoles.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import { mapProperties } from '../../model/treeWalks.ts';
import { indexFields } from '../fieldIndex.ts';
import { getChildType } from '../fieldTypes/fieldTypes.ts';
import { isJsonRootType, isJsonType } from '../fieldTypes/jsonTypes.ts';
import { renewIds } from '../items/duplicate.ts';
import { getArrayItem, getField } from '../items/newFields.ts';
import { getCompositeKeywords, resetPrimaryKey } from '../keys/fieldKeys.ts';
import { createFieldSource, type Origin, withFieldSource } from '../lineage/sources.ts';
import { applyNamingOptions, type NamedItem } from '../names/coupledNames.ts';
import { createNameChecker } from '../names/uniqueNames.ts';
import { getItemByPath, isReference } from '../navigation.ts';
import { asOwnField } from '../polyglot/breakLink.ts';
import { createReplacer } from '../polyglot/converting/fitReferences.ts';
import { convertFieldTypes } from '../typeMapping/convertTypes.ts';
import { getHeldType } from '../typeMapping/findType.ts';
import { getContent, isEmbeddedWhole, type PlacedEmbedding, type Plan, primaryKeyMarks } from './plan.ts';

/** Functions that return a name which no field beside it has, and never the same name twice. */
export type FreeNames = Readonly<Record<'name' | 'code', (wanted: string) => string>>;

/**
 * Both checkers remember what they gave out, so all embeddings of one level must share one object;
 * otherwise an entity embedded twice would get the same name twice. Siblings that are about to be
 * replaced should be left out, which frees their names.
 */
export const createFreeNames = (siblings: readonly Field[]): FreeNames => ({
  name: createNameChecker({ fieldKeyword: 'name', siblings }),
  code: createNameChecker({ fieldKeyword: 'code', siblings }),
});

interface SubField {
  readonly plan: Plan;
  readonly embedding: PlacedEmbedding;
  readonly names: FreeNames;
  /** Whether the copies are the items of the array, without a document around them. */
  readonly holdsValues: boolean;
  /** Creates the copied fields. The ids are those from the destination's level down to their parent. */
  readonly fill: (ids: readonly Id[]) => readonly Field[];
}

/** The document or the array that contains an embedded entity. */
export const getSubField = ({ plan, embedding, names, holdsValues, fill }: SubField): Field => {
  const { target, model } = plan;
  const { kind, source, anchor, relationship } = embedding;
  // Lists of keys are arrays too; only the kind "document" gives a document.
  const type = getTypeOfKind(target, kind === 'document' ? 'document' : 'array');
  // An entity without a code must not use up a free one.
  const code = source.code && names.code(source.code);
  // A required foreign key makes a required document. Without an anchor there is nothing to take
  // this from, and the field is optional.
  const data = { name: names.name(source.collectionName), ...(code && { code }), required: anchor?.required ?? false };
  // A foreign key that is an array item is followed by another array item, which takes neither a
  // name nor a convention.
  const field = anchor?.arrayItem
    ? getArrayItem({ target, type })
    : applyConvention(plan, 'field', getField({ target, type, data }));
  // Both ids are passed on, because the paths of the copies run through the array and its item.
  const createItem = (): Field => {
    const item = getArrayItem({ target, type: getTypeOfKind(target, 'document') });
    return { ...item, properties: fill([field.id, item.id]) };
  };
  const notes = takeNotes(plan, embedding);
  // Filling also records relationships and moved paths on the caller's side, so it must happen
  // once for each field.
  const filled = {
    ...field,
    ...notes,
    properties: kind === 'document' || holdsValues ? fill([field.id]) : [createItem()],
  };
  if (!model.isLineageEnabled) return filled;

  const origin = createFieldSource(getOrigin(plan, source), { id: source.id });
  return withFieldSource(filled, { ...origin, lineageForeignKeys: getLineageForeignKeys(relationship, model) });
};

/** What people have written on the relationship and the foreign key that are gone now. */
const takeNotes = ({ model }: Plan, embedding: PlacedEmbedding): Partial<Field> => {
  // Read from the destination as it was planned, where the foreign keys are still present.
  const fields = indexFields(getContent(model, embedding.destination).content);
  const keys = embedding.replaced.flatMap(({ path }) => fields.get(path.at(-1) ?? '')?.field ?? []);
  // A relationship that is not embedded whole stays in the model and keeps its notes, so they are
  // not taken over.
  const gone = [...(isEmbeddedWhole(embedding) ? [embedding.relationship] : []), ...keys];
  // The same text on the relationship and on the key appears once. Keywords without any text are
  // dropped below, so they leave no empty notes on the field.
  const texts = noteKeys.map((keyword) => {
    const written = gone.flatMap((item) => textOf(getProperty(item, keyword)) || []);
    return [keyword, [...new Set(written)].join('\n')] as const;
  });
  return Object.fromEntries(texts.filter(([, text]) => text));
};

/**
 * Returns the item unchanged without a convention, or where the target switches conventions off
 * for this level. With upper snake case, the name "a" leads to the code "A".
 */
export const applyConvention = <Item extends NamedItem>(
  { target, convention }: Plan,
  level: 'field' | 'relationship',
  item: Item,
): Item =>
  convention && !checkFeature(target, `disableNamingConvention.${level}Level`)
    ? applyNamingOptions(item, 'name', convention)
    : item;

/**
 * Falls back to the kind itself, which need not be a type that the target has.
 */
const getTypeOfKind = (target: TargetConfigs, kind: string): string => getChildType(target, kind) ?? kind;

const getOrigin = ({ model, modelSource }: Plan, entity: Entity): Origin => ({
  sourceId: modelSource.id,
  container: indexById(model.buckets).get(entity.bucketId ?? ''),
  entity,
});

/** The properties of a removed foreign key that are stored in the lineage. */
const getLineageForeignKeys = ({ childField, parentField }: RelationshipRecord, model: Model) => {
  const describe = (end: RelationshipRecord['childField']) => {
    // Only the first path is described, even if the relationship joins several fields.
    const field = getItemByPath(model, getFieldPaths(end)[0] ?? []);
    return field && pick(field, ['code', 'name', 'sources', 'subtype', 'mode', 'type']);
  };
  return { ...describe(childField), lineageReferredField: describe(parentField) };
};

/**
 * Copies a field for another entity, where it is no key. A reference is only kept if it leads to a definition of the
 * model.
 */
export const copyField = (
  plan: Plan,
  { field, id, entity }: { readonly field: Field; readonly id: Id; readonly entity: Entity },
): Field => {
  const { target, model } = plan;
  // Where documents are texts, references to definitions of the model are replaced by their
  // content as well.
  const isReplaced = ({ refType }: Field): boolean => refType !== 'model' || keepsDocumentsAsText(target);
  // The replacer works on the children of an item, so the field is wrapped in a temporary one and
  // taken out again.
  const [content = field] = isReference(field)
    ? (createReplacer({ target, model, isReplaced })({ id: '', properties: [field] }).properties ?? [])
    : [];
  // The id comes from the caller, who has already used it in the path of the copy.
  const [copy = field] = mapProperties([resetPrimaryKey(renewIds(content, { id }).item)], (each) =>
    omit(asOwnField(each), [...notCopied, ...getCompositeKeywords(each)]),
  );

  // The source is the original field, not the copy, whose ids are new.
  return model.isLineageEnabled ? withFieldSource(copy, createFieldSource(getOrigin(plan, entity), field)) : copy;
};

/**
 * The same parent may be copied into many documents, so its values repeat there and can be neither
 * key nor unique.
 */
const notCopied = [...primaryKeyMarks, 'compositeKey', 'alternateKey', 'unique', 'hasERDDivider', 'definitionRefs'];

/** Converts the types of a field inside of a JSON text to those of JSON. */
export const fitToHolder = (target: TargetConfigs, field: Field, holder: TreeItem): Field => {
  // Source and target are the same, so only the step between ordinary types and those of JSON
  // changes anything.
  const change = { from: target, to: target };
  if (isJsonType(target, getHeldType(target, holder))) {
    // The field is converted inside of its holder, which shows the converter that it lies in a
    // JSON text, and is then taken out again.
    return convertFieldTypes(change, [{ ...(holder as Field), properties: [field] }])[0]?.properties?.[0] ?? field;
  }
  return keepsDocumentsAsText(target) ? (convertFieldTypes(change, [field])[0] ?? field) : field;
};

/**
 * True if the document type is the root of a JSON text, or if the target does not offer it at all.
 * This decides whether references are resolved and types converted, and also whether indexes may
 * follow a key into the document.
 */
export const keepsDocumentsAsText = (target: TargetConfigs): boolean => {
  const type = getTypeOfKind(target, 'document');
  return isJsonRootType(target, type) || !Object.hasOwn(target.fieldConfiguration.options, type);
};
