/*
 * Turns an entity, a model's definitions or a separate block of definitions into one JSON Schema
 * object. Each exported function builds a root item, and `startWriting` makes the mutable state
 * that the rest of the run shares. `writeRoot` must come before `finish`, because writing the root
 * collects in `needed` the definitions that `finish` then writes into the schema's own block.
 * Last, `finish` drops copied definitions that nothing points to and, except in extended schemas,
 * adjusts closed objects.
 */
import { getJsonSchemaDraft } from '../../config/descriptors/jsonSchemaDrafts.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Definitions, ReferenceType, TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { isRecord, omit, textOf } from '../../model/objects.ts';
import { getName, getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { getOwnPointer, handleJsonReferenceInJsonSubSchemas } from './definitionPointers.ts';
import { resolveEntity } from './findDefinition.ts';
import {
  resolvePointer,
  getPointerSteps,
  type JsonSchema,
  listNamedSchemas,
  listSchemas,
  mapSubschemas,
} from './jsonSchema.ts';
import { choiceKeywords, conditionalKeywords, draftWords } from './keywords.ts';
import { withoutAddresses, writeDefinition, writeNode } from './writeNode.ts';
import type { SchemaOptions, Writing } from './writing.ts';

export type { DefinitionsRender, SchemaOptions, SchemaType } from './writing.ts';

export interface SchemaRequest extends SchemaOptions {
  readonly target: TargetConfigs;
  readonly model: Model;
}

/** The schema of an entity, a view or an edge. The cost doesn't depend on the size of the model. */
export const convertEntityToJsonSchema = (request: SchemaRequest & { readonly collection: TreeItem }): JsonSchema => {
  const root = resolveEntity(request.collection, request.model);
  const writing = startWriting(request, root, ['internal']);
  if (writing.definitionsRender === 'referenced') {
    // The returned pointers are dropped: the calls are made for what they register in `writing`,
    // before the root itself is written.
    for (const definition of root.definitions?.properties ?? []) getOwnPointer(definition, writing);
  }

  return finish(writeRoot(writing), writing);
};

/** The model's definitions as the properties of one schema. Definitions that others refer to stand in its block. */
export const getJsonSchemaOfDefinitions = (request: SchemaRequest): JsonSchema => {
  const { id, modelName, definitions } = request.model;
  // `omit` makes new objects, so these properties are not identical to the model's definitions and
  // are matched by id further down.
  const properties = (definitions?.properties ?? []).map((definition) => omit(definition, ['required']));
  const root = { id: definitions?.id ?? id, type: 'object', name: modelName, properties };
  const writing = startWriting(request, root, ['model']);
  const content = writeRoot(writing);

  // Can only be built after `writeRoot`, which fills `needed`. The keys are database names, to
  // match the property names in the written content.
  const inBlock = new Map([...writing.needed.keys()].map((definition) => [getNameInDatabase(definition), definition]));
  const own = new Set(properties.map((definition) => definition.id));
  // A definition that already stands in the block becomes a `$ref` to it here, so its content
  // isn't written out twice. With "resolved", the content stays in place.
  const entries = listNamedSchemas(content['properties']).map(([name, schema]) => {
    const definition = inBlock.get(name);
    const isPointer = definition && own.has(definition.id) && writing.definitionsRender !== 'resolved';
    return [name, isPointer ? { $ref: getOwnPointer(definition, writing) } : schema];
  });
  const listed = entries.length > 0 && { properties: Object.fromEntries(entries) };
  // `finish` adds the origin to extended schemas only, so "full" gets it here and "standard" goes
  // without.
  const origin = writing.schemaType === 'full' && describeOrigin(writing);
  return finish({ ...omit(content, ['properties']), ...listed, ...origin }, writing);
};

/** A block of definitions as a schema that has them as its properties, which is the form for targets' own writers. */
export const convertDefinitionsToJsonSchema = ({
  definitions,
  ...request
}: SchemaRequest & { readonly definitions: Definitions | undefined }): JsonSchema => {
  // Without definitions, the root takes the model's id and has no properties, so the result is
  // still a schema of an object.
  const { id = request.model.id, properties = [] } = definitions ?? {};
  const writing = startWriting(request, { id, type: 'object', properties, definitions }, ['internal']);

  return finish(writeRoot(writing), writing);
};

/**
 * Fills in the defaults and creates fresh collections, so two schemas never share state.
 * `omitsUntoldTypes` looks at the requested type: when `schemaType` is left out, the schema is
 * "extended" and this stays false.
 */
const startWriting = (request: SchemaRequest, root: TreeItem, ownScopes: readonly ReferenceType[]): Writing => {
  const { target, model, definitionsRender = 'referenced' } = request;
  const modelDraft = getJsonSchemaDraft({ target, model });
  const said = new Set<string>();

  return {
    target,
    model,
    root,
    modelDraft,
    definitionsRender,
    schemaType: request.schemaType ?? 'extended',
    schemaDraftVersion: request.schemaDraftVersion ?? modelDraft,
    removeIds: request.removeIds ?? false,
    unneededProps: request.unneededProps ?? [],
    allowedCustomProperties: request.allowedCustomProperties ?? [],
    forScripts: request.forScripts ?? false,
    omitsUntoldTypes: request.omitsUntoldTypes ?? request.schemaType === 'standard',
    seenFromFile: request.seenFromFile,
    // `said` lives as long as this one schema, so the same text is reported again for the next
    // one.
    warn: (text) => {
      if (!said.has(text)) request.warn?.(text);
      said.add(text);
    },
    copiedScopes: definitionsRender === 'referenced' ? ownScopes : ['internal', 'model', 'external'],
    needed: new Map(),
    takenNames: new Set(root.definitions?.properties?.map(getNameInDatabase)),
    written: new Map(),
    referents: new Map(),
    copies: { depth: 0, letters: 0 },
  };
};

const writeRoot = (writing: Writing): JsonSchema => {
  const { root, schemaType, schemaDraftVersion } = writing;
  // `type` is taken out so that it can stand right after `$schema`. The other content is spread
  // last, so it wins over a title or code set here.
  const { type, ...content } = writeNode(omit(root, ['name', 'childType']), writing);
  const title = getName(root);

  return {
    $schema: draftWords[schemaDraftVersion].uri,
    type,
    ...(title && { title }),
    ...(root.code && schemaType !== 'standard' && { code: root.code }),
    ...content,
  };
};

const finish = (content: JsonSchema, writing: Writing): JsonSchema => {
  const { root, needed, schemaType, schemaDraftVersion: draft, forScripts } = writing;
  // Ids of the root's own definitions and properties. These definitions stay in the block even if
  // nothing refers to them.
  const own = new Set([root.definitions, root].flatMap((block) => block?.properties?.map(({ id }) => id) ?? []));
  const entries: (readonly [string, JsonSchema | undefined])[] = [];
  // The loop also visits the definitions that are added here.
  for (const [definition, name] of needed) {
    // Writing a definition can add further ones to `needed`, so the block is complete only after
    // this loop.
    const written = writeDefinition(definition, writing);
    const keepsAddresses = schemaType === 'extended' || own.has(definition.id);
    entries.push([name, written && !keepsAddresses ? withoutAddresses(written) : written]);
  }

  const block = Object.fromEntries(entries);
  // `used` holds the very objects of `block` and is checked by identity, so neither may be copied
  // in between.
  const used = findUsed(content, { [draftWords[draft].definitions]: block });
  const ofOthers = [...needed].filter(([{ id }]) => !own.has(id) && schemaType !== 'extended');
  // Some have their content in place of every reference.
  const definitions = omit(
    block,
    ofOthers.flatMap(([, name]) => (used.has(block[name]) ? [] : name)),
  );
  const schema = {
    ...content,
    ...(Object.keys(definitions).length > 0 && { [draftWords[draft].definitions]: definitions }),
    ...(schemaType === 'extended' && !forScripts && describeOrigin(writing)),
  };
  if (schemaType !== 'extended') return handleJsonReferenceInJsonSubSchemas(withoutVainLeave(schema), draft);
  // An extended schema is read back by its ids, which must all stay, and its references are found anyway.
  return schema[draftWords[draft].id] ? handleJsonReferenceInJsonSubSchemas(schema, draft) : schema;
};

/** The definitions that a schema refers to, and those that these do. */
const findUsed = (content: JsonSchema, definitions: JsonSchema): ReadonlySet<unknown> => {
  const used = new Set<unknown>();
  // A node is added before its parts are visited, which ends the walk when definitions refer to
  // each other in a circle. `mapSubschemas` serves only to reach the parts; its result is ignored.
  const visit = (node: JsonSchema): JsonSchema => {
    if (used.has(node)) return node;
    used.add(node);
    // Two steps are enough to find the definition: `#/definitions/address/properties/street` is
    // cut to `definitions` and `address`, so the whole of `address` counts as used.
    const $ref = textOf(node['$ref']);
    const referred = $ref?.startsWith('#/')
      ? resolvePointer(definitions, getPointerSteps($ref).slice(0, 2))
      : undefined;
    if (isRecord(referred)) visit(referred);
    return mapSubschemas(node, visit);
  };
  visit(content);
  return used;
};

/**
 * Removes `unevaluatedProperties` where a part of the schema allows other fields: then nothing is left for it to
 * refuse.
 */
const withoutVainLeave = (schema: JsonSchema): JsonSchema => {
  // Gathers the nodes with `unevaluatedProperties: false` and all that applies to the same object
  // through them: referred schemas, choices, conditions and dependent schemas.
  const closed = new Set<JsonSchema>();
  const close = (node: JsonSchema): void => {
    if (closed.has(node)) return;
    closed.add(node);
    const $ref = textOf(node['$ref']);
    // Unlike in `findUsed`, the full pointer is followed, since only the exact target applies to
    // this object.
    const referred = $ref?.startsWith('#/') ? resolvePointer(schema, getPointerSteps($ref)) : undefined;
    const parts = [...choiceKeywords, ...conditionalKeywords].flatMap((keyword) => listSchemas(node[keyword]));
    const dependent = listNamedSchemas(node['dependentSchemas']).map(([, each]) => each);
    [...listSchemas(referred), ...parts, ...dependent].forEach(close);
  };
  // Must go through the whole schema before `clean` starts, because a definition may be closed by
  // a node that comes later.
  const survey = (node: JsonSchema): JsonSchema => {
    if (node['unevaluatedProperties'] === false) close(node);
    return mapSubschemas(node, survey);
  };
  survey(schema);

  const clean = (node: JsonSchema): JsonSchema => {
    // `closed` holds the original nodes, so the check below is on `node` and not on its cleaned
    // copy.
    const cleaned = mapSubschemas(node, clean);
    // `additionalProperties: true` counts every field as evaluated, leaving
    // `unevaluatedProperties: false` nothing to refuse. Without the keyword, the part itself still
    // accepts the same fields. Other values, such as `false` or a schema, are kept.
    return closed.has(node) && node['additionalProperties'] === true
      ? omit(cleaned, ['additionalProperties'])
      : cleaned;
  };
  return closed.size > 0 ? clean(schema) : schema;
};

const describeOrigin = ({ schemaType, target }: Writing): JsonSchema => ({
  quorvelanMeta: { schemaType, target: target.target.link },
});
