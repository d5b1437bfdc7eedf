/*
 * Links the references of a JSON schema to the definitions of a model. A memoized survey of the
 * document collects the declared definitions and what the `$ref` texts lead to; `readDefinitions`
 * turns both into definitions and returns a `find` for them. `bindReferences` takes such a `find`,
 * rewrites the references and notes their paths in the shared `users` map. `withUsers` puts these
 * paths on the definitions, so it has to run after the binding. Subschemas are recognized by
 * object identity, so a copy does not count as the same target.
 */
import type { Definition, Definitions, Field, ReferenceType, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { isRecord, omit, textOf } from '../../model/objects.ts';
import { mapProperties } from '../../model/treeWalks.ts';
import { memoize } from '../../common/memoize.ts';
import { getDefaultType, isChoice, isExistingType } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { getFieldByType } from '../../modelling/items/newFields.ts';
import { findItemByNames } from '../../modelling/names/namePaths.ts';
import { getItemByPath, isReference } from '../../modelling/navigation.ts';
import { createRefText } from '../../modelling/references/definitions.ts';
import { getExternalLink } from './definitionPointers.ts';
import { copySubschema, resolvePointer, getPointerSteps, type JsonSchema, listNamedSchemas } from './jsonSchema.ts';
import { getProperKeysBySpec } from './keywords.ts';
import type { Reading } from './reading.ts';
import { readNamed } from './readNode.ts';

/** The target of a reference. */
export interface Referent {
  readonly refType: ReferenceType;
  readonly refIdPath: IdPath;
  /**
   * Runs parallel to the end of `refIdPath`: one name for each id below the block of definitions.
   * The text of the bound reference is made from these.
   */
  readonly names: readonly string[];
}

export interface DocumentDefinitions {
  readonly definitions: readonly Definition[];
  readonly find: ($ref: string) => Referent | undefined;
}

interface Source {
  readonly document: JsonSchema;
  readonly reading: Reading;
  /** The ids of the block that the definitions go to, and of its owner. */
  readonly path: IdPath;
}

/**
 * The definitions of a schema. A schema may refer to any part of itself, a model only to definitions: such parts
 * become definitions too.
 */
export const readDefinitions = ({ document, reading, path }: Source): DocumentDefinitions => {
  const { declared, targets } = surveyDocument(document);
  // The fresh map holds just the paths of what is read for this block. It decides below which
  // targets still need a definition, and `find` reads it at the end.
  const inBlock = { ...reading, paths: new Map<JsonSchema, IdPath>() };
  const definitions = [...readNamed(declared, { reading: inBlock, path })];

  for (const { name, schema, content } of listOtherTargets(document, (each) => inBlock.paths.has(each))) {
    const [definition] = readNamed([[name, content]], { reading: inBlock, path });
    if (!definition) continue;
    definitions.push(definition);
    // The key is the schema from the document, not the content that was read, because `targets`
    // leads `find` to the former.
    inBlock.paths.set(schema, [...path, definition.id]);
  }

  const places = indexPlaces(definitions, path);
  const find = ($ref: string): Referent | undefined => {
    const schema = targets.get($ref);
    // Goes from the text to the schema, from there to its path, and by the last id of the path to
    // the place. A text that the document does not contain finds nothing, even if it would be a
    // valid pointer.
    const place = schema && places.get(inBlock.paths.get(schema)?.at(-1) ?? '');
    return place && { refType: 'internal', ...place };
  };
  return { definitions, find };
};

/**
 * Finds what a reference to something outside of its schema means: a definition of the model, or one that the model has
 * from a file.
 */
export const findInModel = (model: Model, $ref: string): Referent | undefined => {
  const [, scope] = /^#(model|external)\//.exec($ref) ?? [];
  if (scope === 'model') return findByNames($ref, { refType: scope, owner: model, block: model.definitions });
  if (scope) return findByNames($ref, { refType: 'external', owner: model, block: model.externalDefinitions });

  const block = model.externalDefinitions;
  // A link to a whole file may end in an empty fragment: `common.json#` and `common.json#/` are
  // both compared as `common.json`.
  const linked = block?.properties?.find((definition) => getExternalLink(definition) === $ref.replace(/#\/?$/, ''));
  return (
    block &&
    linked && { refType: 'external', refIdPath: [model.id, block.id, linked.id], names: [getNameInDatabase(linked)] }
  );
};

/** Finds the definition of an entity that a reference means. */
export const findInEntity = (entity: TreeItem, $ref: string): Referent | undefined =>
  $ref.startsWith('#/')
    ? findByNames($ref, { refType: 'internal', owner: entity, block: entity.definitions })
    : undefined;

interface Scope {
  readonly refType: ReferenceType;
  readonly owner: { readonly id: Id };
  readonly block: Definitions | undefined;
}

const findByNames = ($ref: string, { refType, owner, block }: Scope): Referent | undefined => {
  // The first step names the block, which is already given here. `#/definitions/Order/id` leaves
  // `Order` and `id` to search for.
  const steps = getPointerSteps($ref).slice(1);
  const item = steps.length > 0 ? findItemByNames(block, steps) : undefined;
  const place = block && item && indexBlock(block).get(item.id);

  return place && { refType, names: place.names, refIdPath: [owner.id, ...place.refIdPath] };
};

type Places = ReadonlyMap<Id, Omit<Referent, 'refType'>>;

/**
 * The index depends on the block alone, so its paths start with the block's id. `findByNames` puts
 * the id of the owner in front.
 */
const indexBlock = memoize((block: Definitions): Places => indexPlaces(block.properties ?? [], [block.id]));

const indexPlaces = (definitions: readonly Field[], path: IdPath): Places => {
  const places = new Map<Id, Omit<Referent, 'refType'>>();
  const add = (field: Field, index: number, above: Omit<Referent, 'refType'>): void => {
    // Fields without a name need a step as well: a choice gives its kind, others their position
    // among their siblings. The third alternative of an unnamed choice in `Order` gets the names
    // `Order`, the kind of the choice, and `2`.
    const name = getNameInDatabase(field) || (field.choice ?? String(index));
    const place = { refIdPath: [...above.refIdPath, field.id], names: [...above.names, name] };
    places.set(field.id, place);
    field.properties?.forEach((child, childIndex) => add(child, childIndex, place));
  };
  definitions.forEach((definition, index) => add(definition, index, { refIdPath: path, names: [] }));

  return places;
};

const blockKeywords = ['definitions', '$defs'];

/** Lists the definitions that a schema declares, and the subschema that each of its references leads to. */
const surveyDocument = memoize((document: JsonSchema) => {
  const blocks = new Map(
    blockKeywords.map((keyword) => [keyword, listNamedSchemas(document[keyword]).map(asDefinition)]),
  );
  const named = new Map<string, JsonSchema>();
  const addresses = new Set<string>();
  // Walks through all values, not just places for schemas, so that nested ids and anchors are
  // found too. It has no guard against cycles: the document must be a plain tree.
  const visit = (value: unknown): void => {
    if (Array.isArray(value)) value.forEach(visit);
    if (!isRecord(value)) return;
    const id = textOf(value['$id'] ?? value['id']);
    const anchor = textOf(value['$anchor']);
    const $ref = textOf(value['$ref']);
    // Ids lose an empty fragment at their end, and anchors get a `#` in front, so both can share
    // one map. If a key occurs twice, the later one counts.
    if (id) named.set(id.replace(/#$/, ''), value);
    if (anchor) named.set(`#${anchor}`, value);
    if ($ref !== undefined) addresses.add($ref);
    Object.values(value).forEach(visit);
  };
  // Has to run before the targets are sought, since it fills both `named` and `addresses`.
  visit(document);

  const declared = new Map([...blocks].map(([keyword, entries]) => [keyword, new Map(entries)]));
  const rootId = textOf(document['$id'] ?? document['id'])?.replace(/#$/, '');
  const findTarget = ($ref: string): unknown => {
    const [file = '', fragment = ''] = $ref.split('#');
    // A file may also be the document itself, named by the end of its id. With the id
    // `schemas/order.json`, `./order.json` is the root. The slashes in front make whole path
    // segments match: `order.json` does not match `preorder.json`.
    const isRoot = !file || (rootId !== undefined && `/${rootId}`.endsWith(`/${file.replace(/^(?:\.{1,2}\/)+/, '')}`));
    // A fragment without a slash is an anchor, or an id that contains the `#` itself. The full
    // text is tried first, then, for the root, the fragment alone.
    if (fragment && !fragment.startsWith('/'))
      return named.get($ref) ?? (isRoot ? named.get(`#${fragment}`) : undefined);

    const steps = fragment ? getPointerSteps($ref) : [];
    const [block = '', name = ''] = steps;
    // A declared definition comes from `declared` and not from the document, because
    // `asDefinition` may have replaced it by a new object. The paths are kept for that object, so
    // the original would not be found there.
    const definition = isRoot && steps.length === 2 ? declared.get(block)?.get(name) : undefined;
    return definition ?? resolvePointer(isRoot ? document : named.get(file), steps);
  };
  // Drops references that lead to nothing or to something other than an object, such as a schema
  // that is just `true`. Different texts may share one target.
  const targets = new Map(
    [...addresses].flatMap(($ref) => [findTarget($ref)].filter(isRecord).map((found) => [$ref, found] as const)),
  );
  return { declared: [...blocks.values()].flat(), targets };
});

/**
 * Some schemas sort their definitions into groups. A group becomes an object with the definitions as its properties.
 */
const asDefinition = ([name, schema]: readonly [string, JsonSchema]): readonly [string, JsonSchema] => {
  const members = Object.entries(schema);
  // `{ "type": "string" }` is no group because its value is no object, and `{ "properties": {} }`
  // is none because its key is a keyword. An empty schema stays a definition, too.
  const isGroup = members.length > 0 && members.every(([key, value]) => isRecord(value) && !allKeywords.has(key));
  if (!isGroup) return [name, schema];

  // Groups may contain groups. Members that are none themselves keep their identity, so pointers
  // into the group still lead to what is read here.
  return [name, { type: 'object', properties: Object.fromEntries(listNamedSchemas(schema).map(asDefinition)) }];
};

const allKeywords = getProperKeysBySpec('2020-12');

/** The subschemas that references lead to and that no definition holds, each with a free name. */
const listOtherTargets = (document: JsonSchema, isHeld: (schema: JsonSchema) => boolean) => {
  const { declared, targets } = surveyDocument(document);
  const names = new Set(declared.map(([name]) => name));
  const seen = new Set(declared.map(([, schema]) => schema));

  return [...targets].flatMap(([$ref, schema]) => {
    // Two texts for the same subschema give one definition, named after the first of them.
    if (seen.has(schema) || isHeld(schema)) return [];
    seen.add(schema);
    // `#/properties/address` suggests `address`. Without a last step, the title is used. If the
    // name is taken, `address_1` follows, then `address_2`.
    const wanted = getPointerSteps($ref).at(-1) || textOf(schema['title']) || 'root';
    let name = wanted;
    for (let count = 1; names.has(name); count += 1) name = `${wanted}_${count}`;
    names.add(name);
    return [{ name, schema, content: omit(copySubschema(schema), ['title']) }];
  });
};

interface Binding {
  readonly reading: Reading;
  readonly find: ($ref: string) => Referent | undefined;
  /** The paths of the references to each definition, by its id. More are added as references are found. */
  readonly users: Map<Id, IdPath[]>;
}

/** The fields, with references that know their definitions. A reference that leads nowhere becomes a plain field. */
export const bindReferences = (fields: readonly Field[], path: IdPath, binding: Binding): readonly Field[] => {
  const { reading, find, users } = binding;
  const bind = (field: Field, place: { readonly path: IdPath }): Field => {
    if (!isReference(field)) return field;
    const referent = find(field.$ref ?? '');
    if (!referent) return toPlainField(field, reading);

    const { refType, refIdPath, names } = referent;
    const ref = refIdPath.at(-1) ?? '';
    // Creates the list at the first reference to a definition; later ones are added to the same
    // list.
    users
      .set(ref, users.get(ref) ?? [])
      .get(ref)
      ?.push(place.path);
    // The text is written anew from the names, as the definition may have another place or name in
    // the model than in the schema.
    return { ...field, $ref: createRefText(refType, names), refType, refIdPath, ref };
  };

  return mapProperties(fields, bind, { path });
};

const toPlainField = (reference: Field, { target, warn }: Reading): Field => {
  warn(
    `The reference "${reference.$ref}" leads to nothing that is known here. It became a plain field.`,
    reference.$ref,
  );
  const type = isExistingType(target, 'any') ? 'any' : getDefaultType(target);
  // The type is taken out so that `own` cannot overwrite the new one below. The description of the
  // reference becomes that of the field and wins over one in `own`.
  const { type: _reference, refDescription, ...own } = reference;
  const blank = omit(getFieldByType({ target, type }), ['name', 'code']);

  return { ...blank, ...own, ...(typeof refDescription === 'string' && { description: refDescription }) };
};

export const withUsers = (definitions: readonly Field[], users: Binding['users']): readonly Definition[] =>
  mapProperties(definitions, (field: Definition): Definition => {
    // This is the list from the map itself, not a copy. Fields that nothing refers to stay the
    // same objects.
    const definitionRefs = users.get(field.id);
    return definitionRefs ? { ...field, definitionRefs } : field;
  });

/** The subschema that a reference inside of a schema leads to. */
export const findSubschema = (document: JsonSchema, $ref: string): JsonSchema | undefined =>
  surveyDocument(document).targets.get($ref);

/**
 * The same for an alternative, which may also be one of the model's own definitions. Of these, it has the names of the
 * fields.
 */
export const findAlternative = (
  document: JsonSchema,
  model: Model | undefined,
  $ref: string,
): JsonSchema | undefined => {
  const found = findSubschema(document, $ref);
  const path = found || !model ? undefined : findInModel(model, $ref)?.refIdPath;
  if (!model || !path) return found;
  // Choices have no name in the result. Their alternatives are opened instead: a field `id` beside
  // a choice between `a` and `b` gives `id`, `a` and `b`.
  const listNames = (item: TreeItem | undefined): readonly string[] =>
    (item?.properties ?? []).flatMap((field) =>
      isChoice(field) ? (field.properties ?? []).flatMap(listNames) : getNameInDatabase(field),
    );
  return { properties: Object.fromEntries(listNames(getItemByPath(model, path)).map((name) => [name, {}])) };
};
