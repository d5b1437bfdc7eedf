import { parseMarkedJson } from '../../common/bson/longNumbers.ts';
import { generateIdForStructureInputs } from '../../config/descriptors/childDefaults.ts';
import { getJsonSchemaDraft } from '../../config/descriptors/jsonSchemaDrafts.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { isRecord, omit, recordOrEmpty, textOf } from '../../model/objects.ts';
import { mapProperties } from '../../model/treeWalks.ts';
import { getEntityModelConfig } from '../../modelling/items/defaults.ts';
import { getEmptyDefinitions } from '../../modelling/items/newEntities.ts';
import { withSoundShapes } from '../reading/soundParts.ts';
import {
  bindReferences,
  findInEntity,
  findInModel,
  findAlternative,
  findSubschema,
  readDefinitions,
  withUsers,
} from './bindReferences.ts';
import { canHaveConditions } from '../../modelling/fieldTypes/conditions.ts';
import { getDraftOfSchema, type JsonSchema } from './jsonSchema.ts';
import { setKeysToIds } from './keyNames.ts';
import { getNeededDefaults, type Reading, claimId } from './reading.ts';
import { readKeywords } from './readKeywords.ts';
import { readChildren, readNamed, withReferenceAsChoice } from './readNode.ts';
import { readMoreItems } from './readOwnField.ts';

interface SchemaSource extends Pick<Reading, 'isForMerge'> {
  readonly target: TargetConfigs;
  readonly model: Model;
  /** A schema of any draft. The model gets it in the words of its own draft. */
  readonly schema: JsonSchema;
  /** Reports what the model can't hold, once for each text. */
  readonly warn?: Reading['warn'];
  /** Normalization comes next: nested fields will be columns, so they don't get the types of a JSON text. */
  readonly keepsNesting?: boolean;
}

export interface UnknownKey {
  readonly field: string;
  readonly text: string;
}

export interface EntitySource extends SchemaSource {
  /** When left out, the schema's own `GUID`, or a new id. */
  readonly collectionId?: Id;
  /** The entity before a person edited its schema. Keys may still have the names from there. */
  readonly former?: Entity | undefined;
  /** Takes the names of keys' fields that aren't there. They are warned of when this is left out. */
  readonly onUnknownKey?: ((unknown: UnknownKey) => void) | undefined;
}

/**
 * The entity that a schema describes. Its own definitions list the references to them. For the model's definitions, the
 * caller has to add the references.
 */
export const convertJsonSchemaToEntity = (source: EntitySource): Entity => {
  const { target, model, schema, collectionId, former, onUnknownKey } = source;
  const reading = startReading(source);
  const id = claimId(collectionId ?? schema['GUID'], reading);
  const block = getEmptyDefinitions(indexById(model.collections).get(id)?.definitions?.id);
  const blockPath = [id, block.id];

  const root = withReferenceAsChoice(resolveRoot(schema));
  const isList = root['type'] === 'array' || (!root['type'] && ('items' in root || 'prefixItems' in root));
  const fields = readChildren(root, { reading, path: [id], types: [isList ? 'array' : 'object'] });
  const own = readDefinitions({ document: schema, reading, path: blockPath });

  const users = new Map<Id, IdPath[]>();
  const binding = { reading, users, find: ($ref: string) => own.find($ref) ?? findInModel(model, $ref) };
  const properties = bindReferences(fields, [id], binding);
  const definitions = withUsers(bindReferences(own.definitions, blockPath, binding), users);

  const defaults = getEntityModelConfig(target, 'collection', {}, { model });
  const name = [root['collectionName'], root['title'], defaults?.['collectionName']].map(textOf).find(Boolean);
  const code = textOf(root['code']);
  const entity: Entity = {
    isActivated: true,
    ...getNeededDefaults(
      { ...omit(defaults ?? {}, ['snippet']), ...(!isList && { additionalProperties: true }) },
      reading,
    ),
    ...readKeywords(root, { ...reading, isComplex: true }),
    ...readMoreItems(root, reading),
    id,
    type: isList ? 'array' : 'object',
    collectionName: name ?? '',
    ...(code && { code }),
    properties,
    definitions: { ...block, properties: definitions },
  };
  const structure = getConfigStructureByItemAndCategory({ target, item: {}, category: 'collection' });
  // A schema may use names that have a meaning in a model for members of any kind.
  const [sound = entity] = withSoundShapes({ collections: [entity] }, reading.warn).collections;
  return setKeysToIds({
    target,
    model,
    entity: generateIdForStructureInputs({ item: sound, structure }),
    former,
    onUnknown: (field) => {
      const text = getTargetText(target, 'READING___KEY_FIELD_UNKNOWN', { name: entity.collectionName, field });
      if (onUnknownKey) onUnknownKey({ field, text });
      else reading.warn(text);
    },
  });
};

/**
 * Reads a subschema that an entity holds as text, such as `contains`, into a field outside of the model. Nothing if the
 * text is no schema. Its ids depend on the text alone, so that samples of it are the same each time.
 */
export const readSchemaText = (
  text: unknown,
  { target, model, root }: { readonly target: TargetConfigs; readonly model: Model; readonly root: TreeItem },
): readonly Field[] => {
  const schema = parseMarkedJson(text);
  if (!isRecord(schema)) return [];

  const reading = startReading({ target, model, schema });
  const fields = readNamed([['', omit(schema, ['title'])]], { reading, path: [] });
  // If the schema was imported as definitions, its own have become the model's.
  const find = ($ref: string) => findInEntity(root, $ref) ?? findInModel(model, $ref.replace(/^#\//, '#model/'));
  let count = 0;
  return mapProperties(bindReferences(fields, [], { reading, find, users: new Map() }), (field) => ({
    ...field,
    id: String((count += 1)),
  }));
};

/** Whether the schema has all that this target knows of a field, such as its type by its own name. */
export const isExtendedFor = ({ target }: TargetConfigs, schema: JsonSchema): boolean => {
  const origin = recordOrEmpty(schema['quorvelanMeta']);
  return origin['schemaType'] === 'extended' && origin['target'] === target.link;
};

const startReading = ({ target, model, schema, warn, keepsNesting, isForMerge }: SchemaSource): Reading => {
  const modelDraft = getJsonSchemaDraft({ target, model });
  const said = new Set<string>();

  return {
    target,
    modelDraft,
    keepsNesting,
    isForMerge,
    isComplete: isExtendedFor(target, schema),
    draft: getDraftOfSchema(schema) ?? 'draft-04',
    hasConditions: canHaveConditions(target, model),
    findSubschema: ($ref) => findSubschema(schema, $ref),
    findAlternative: ($ref) => findAlternative(schema, model, $ref),
    takenIds: new Set(),
    paths: new Map(),
    warn: (text, $ref) => {
      if (!said.has(text)) warn?.(text, $ref);
      said.add(text);
    },
  };
};

/** Many generators write a root that is only a reference to one of its definitions. */
const resolveRoot = (schema: JsonSchema): JsonSchema => {
  const { $ref, ...own } = schema;
  const found = typeof $ref === 'string' && !own['properties'] ? findSubschema(schema, $ref) : undefined;
  if (!found || found === schema) return schema;

  return { title: String($ref).split('/').at(-1), ...omit(found, ['id', '$id', '$anchor']), ...own };
};
