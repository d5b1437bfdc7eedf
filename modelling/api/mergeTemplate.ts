/*
 * Merges what a template yields for new entities into an existing API model, with the model's own
 * content taking precedence. The template first takes over the ids of same-named parts of the
 * model, because the later joins compare only ids. A temporary model, holding the definitions of
 * both, is then filled with the schemas, and its parts are joined to the model's. Empty API
 * properties are filled from the template separately.
 */
import { getModelLevel } from '../../config/levels/levelConfigs.ts';
import { modelProperties } from '../../config/levels/shared/modelProperties.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { isBlank, isRecord, pick } from '../../model/objects.ts';
import { replaceIdsByMap } from '../../model/replaceIds.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { isStructureType } from '../fieldTypes/fieldTypes.ts';
import { getEmptyDefinitions } from '../items/newEntities.ts';
import { getNonStructureDefinitionsWithPath } from '../references/definitions.ts';
import { getStructureDefinitionsIdMap, mergeDefinitions } from '../references/definitionSources.ts';
import { updateAllDefinitionRefs } from '../references/updateAllDefinitionRefs.ts';
import { type ApiSource, createApiModel } from './apiModel.ts';

/** Adds to an API model what a template gives for these entities. What the model has already stays as it is. */
export const mergeApiModelIntoModel = (
  { target, model }: ModelOfTarget,
  { template: given, ...source }: ApiSource & { readonly template: Model },
): Model => {
  // A missing block is created once here, so that pairing, generation and the result share the
  // same id for it.
  const { definitions = getEmptyDefinitions(), externalDefinitions = getEmptyDefinitions() } = model;
  const blocks = { definitions, externalDefinitions };
  const template = replaceIdsByMap(pairWithModel(given, { ...model, ...blocks }), given);
  // The model's definitions are included so that new schemas get names and ids that are still free
  // there. Its containers are left out, so those generated come from the template alone.
  const generated = createApiModel(
    {
      target,
      model: {
        ...template,
        ...pick(model, ['isLineageEnabled', 'sources']),
        definitions: {
          ...definitions,
          properties: mergeDefinitions(definitions.properties ?? [], template.definitions?.properties ?? []),
        },
        externalDefinitions: {
          ...externalDefinitions,
          properties: join(externalDefinitions.properties, template.externalDefinitions?.properties),
        },
      },
    },
    source,
  );

  // External definitions and sources can be taken over whole, since the generated model started
  // with those of the model.
  return updateAllDefinitionRefs({
    ...model,
    ...getApiModelSchemaProperties({ target, model }, template),
    ...pick(generated, ['externalDefinitions', 'sources']),
    // People may have a schema "Entity" of their own, which the generated model has filled like the template's.
    definitions: {
      ...definitions,
      properties: joinDefinitions(definitions.properties, generated.definitions?.properties),
    },
    buckets: join(model.buckets, generated.buckets),
    collections: join(model.collections, generated.collections),
    relationships: join(model.relationships, generated.relationships),
  });
};

/** Gives blocks, structures and definitions the ids of those that have the same names in the model. */
const pairWithModel = (template: Model, model: Model) => {
  const list = ({ definitions }: Model) =>
    getNonStructureDefinitionsWithPath(definitions?.properties).map(({ item, path }) => ({
      ...item,
      above: path.slice(0, -1),
    }));
  const structures = getStructureDefinitionsIdMap(model, template);
  // The key is the ids of the enclosing structures plus the name, so equal names in different
  // structures stay apart. Template paths are translated to the model's structure ids before the
  // lookup.
  const own = new Map(list(model).map(({ id, name, above }) => [[...above, name].join(), id]));
  const pairs = [
    [template.id, model.id],
    [template.definitions?.id, model.definitions?.id],
    [template.externalDefinitions?.id, model.externalDefinitions?.id],
    ...list(template).map(({ id, name, above }) => [
      id,
      own.get([...above.map((each) => structures[each]), name].join()),
    ]),
  ];
  // Pairs without a partner are dropped, so those template ids stay unchanged.
  return { ...structures, ...Object.fromEntries(pairs.filter((pair) => pair.every(Boolean))) };
};

const join = <Item extends TreeItem>(own: readonly Item[] = [], others: readonly Item[] = []): readonly Item[] => [
  ...own,
  ...others.filter(({ id }) => !indexById(own).has(id)),
];

/** The same, also within structures. */
const joinDefinitions = (own: readonly Field[] = [], others: readonly Field[] = []): readonly Field[] =>
  join(
    own.map((each) => {
      // The join below drops a structure whose id the model has, so new definitions inside it must
      // be brought over here first.
      const partner = isStructureType(each) ? indexById(others).get(each.id) : undefined;
      return partner ? { ...each, properties: joinDefinitions(each.properties, partner.properties) } : each;
    }),
    others,
  );

/** The template's values for those properties of the API that are empty in the model. */
const getApiModelSchemaProperties = ({ target, model }: ModelOfTarget, template: Model): Values => {
  const keywords = (getModelLevel(target)[0]?.structure ?? []).flatMap(({ fieldKeyword }) => fieldKeyword ?? []);
  const ofApi = keywords.filter((keyword) => !commonDetails.has(keyword));

  return fillGaps(pick(model, ofApi), pick(template, ofApi));
};

type Values = Readonly<Record<string, unknown>>;

const commonDetails: ReadonlySet<string> = new Set(
  Object.values(modelProperties).flatMap(({ fieldKeyword }) => fieldKeyword ?? []),
);

/**
 * Nested records are filled key by key. With own { a: { b: 'x', c: false } } and others { a: { b:
 * 'y', c: 'z', d: 5 } }, the result is { a: { b: 'x', c: 'z' } }.
 */
const fillGaps = (own: Values, others: Values): Values => {
  const filled = Object.entries(others).flatMap(([key, value]) => {
    const present = own[key];
    if (isEmpty(present)) return isEmpty(value) ? [] : [[key, value]];
    return isRecord(present) && isRecord(value) ? [[key, fillGaps(present, value)]] : [];
  });
  return { ...own, ...Object.fromEntries(filled) };
};

/**
 * Booleans and numbers count as empty whatever their value: the template's are not copied, and the
 * model's give way only to a non-empty value.
 */
const isEmpty = (value: unknown): boolean => typeof value === 'boolean' || typeof value === 'number' || isBlank(value);
