import { type JsonSchemaDraft, jsonSchemaDrafts } from '../../config/descriptors/jsonSchemaDrafts.ts';

/** The keywords of a draft, with those of the drafts before it. */
export const getProperKeysBySpec = (draft: JsonSchemaDraft): ReadonlySet<string> => keywordsByDraft[draft];

const words = (text: string): readonly string[] => text.trim().split(/\s+/);

const addedKeywords: Readonly<Record<JsonSchemaDraft, readonly string[]>> = {
  'draft-04': words(`
    id $ref title description default multipleOf maximum exclusiveMaximum minimum exclusiveMinimum maxLength minLength
    pattern additionalItems items maxItems minItems uniqueItems maxProperties minProperties required
    additionalProperties definitions properties patternProperties dependencies enum type allOf anyOf oneOf not format`),
  'draft-06': words('$id propertyNames contains const examples'),
  'draft-07': words('$comment if then else readOnly writeOnly contentEncoding contentMediaType'),
  '2019-09': words(`
    $defs dependentRequired dependentSchemas $anchor unevaluatedProperties unevaluatedItems maxContains minContains
    deprecated`),
  '2020-12': words('prefixItems'),
};

const keywordsByDraft = Object.fromEntries(
  jsonSchemaDrafts.map((draft, place) => [
    draft,
    new Set(jsonSchemaDrafts.slice(0, place + 1).flatMap((each) => addedKeywords[each])),
  ]),
) as unknown as Readonly<Record<JsonSchemaDraft, ReadonlySet<string>>>;

/** Whether some draft has the keyword, but not this one. */
export const isOfLaterDraft = (keyword: string, draft: JsonSchemaDraft): boolean =>
  keywordsByDraft['2020-12'].has(keyword) && !keywordsByDraft[draft].has(keyword);

/** The words that differ between drafts. */
export interface DraftWords {
  readonly uri: string;
  readonly id: 'id' | '$id';
  readonly definitions: 'definitions' | '$defs';
  readonly dependencies: 'dependencies' | 'dependentRequired';
  /** The list of the schemas of an array's first items. */
  readonly positions: 'items' | 'prefixItems';
}

const early = { id: '$id', definitions: 'definitions', dependencies: 'dependencies', positions: 'items' } as const;
const late = { ...early, definitions: '$defs', dependencies: 'dependentRequired' } as const;

export const draftWords: Readonly<Record<JsonSchemaDraft, DraftWords>> = {
  'draft-04': { ...early, id: 'id', uri: 'http://json-schema.org/draft-04/schema#' },
  'draft-06': { ...early, uri: 'http://json-schema.org/draft-06/schema#' },
  'draft-07': { ...early, uri: 'http://json-schema.org/draft-07/schema#' },
  '2019-09': { ...late, uri: 'https://json-schema.org/draft/2019-09/schema' },
  '2020-12': { ...late, positions: 'prefixItems', uri: 'https://json-schema.org/draft/2020-12/schema' },
};

export const jsonTypes = ['string', 'number', 'boolean', 'object', 'array', 'null'] as const;
/** Whole numbers are among the numbers, but schemas have a name for them, too. */
export const jsonTypeNames: ReadonlySet<unknown> = new Set([...jsonTypes, 'integer']);

export const choiceKeywords = ['oneOf', 'anyOf', 'allOf', 'not'] as const;
export const conditionalKeywords = ['if', 'then', 'else'] as const;

/** What a schema was written from has these ids in its model. */
export const idKeywords = ['GUID', 'conditionalGUID', ...choiceKeywords.map((keyword) => `${keyword}GUID`)];

/** Their values hold schemas by name. */
export const schemaMapKeywords = ['properties', 'patternProperties', 'definitions', '$defs'] as const;
/** Their values are a schema, or a list of schemas. */
export const schemaListKeywords = ['items', 'prefixItems', ...choiceKeywords, ...conditionalKeywords] as const;

/** Limits that count something. */
export const countKeywords: ReadonlySet<string> = new Set(
  words('minLength maxLength minItems maxItems minProperties maxProperties minContains maxContains'),
);

export const numberKeywords: ReadonlySet<string> = new Set(words('minimum maximum multipleOf divisibleBy'));

/** Whether a keyword can decide which documents are valid. */
export const isLimit = (keyword: string): boolean =>
  keywordsByDraft['2020-12'].has(keyword) && !annotationKeywords.has(keyword);

const annotationKeywords: ReadonlySet<string> = new Set(
  words('title description examples $comment readOnly writeOnly deprecated'),
);

/** Their values are values of the field's own type. */
export const valueKeywords: ReadonlySet<string> = new Set(words('default const sample'));

/** A model holds these as JSON text, because that is how a person enters them. */
export const jsonTextKeywords: ReadonlySet<string> = new Set(words('contains dependentSchemas'));

/** Keywords that have another name in a model. */
export const renamedKeywords: Readonly<Record<string, string>> = { comments: '$comment', anchor: '$anchor' };

/** Keys that hold a model's items together. A schema expresses these in its own way, or not at all. */
export const modelOnlyKeys: ReadonlySet<string> = new Set(
  words(`
    id name code collectionName displayName schemaId type childType properties definitions required dependencies
    multipleTypes multipleParentType isPatternField arrayItem subschema choice conditional role error quorvelanMeta
    sources ref refType refIdPath referenceDiff definitionRefs definitionEntityType bucketId parentCollection
    parentCollections childCollection foreignCollection foreignField relationshipType parentRelationship
    parentRelationships childRelationships _fallbackType _hasNoSize __proto__`),
);
