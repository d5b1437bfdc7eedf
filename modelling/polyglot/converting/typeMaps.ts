/*
 * Finds out what each polyglot type becomes in other targets by running the real conversion on a
 * sample. The sample is one entity with a field for each type, or for each variant of it, and it
 * is converted once per target and once more per listed database version. The results are tied to
 * the types by position alone, so the order of the sample's fields has to hold from the first step
 * to the last.
 */
import { getProperty } from '../../../model/objects.ts';
import { atOnce } from '../../../common/breathe.ts';
import { isEqual } from '../../../common/records.ts';
import { getConfigByKeyword, listOptionValues } from '../../../config/descriptors/search.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Field } from '../../../model/field.ts';
import { indexById } from '../../../model/indexById.ts';
import { typeOf } from '../../fieldTypes/fieldTypes.ts';
import { getEmptyEntity, getEmptyModel } from '../../items/newEntities.ts';
import { getField } from '../../items/newFields.ts';
import { convertModelToTarget } from './convertModel.ts';
import { canDerive } from '../links.ts';

export interface TypeMaps {
  /** Every type of polyglot models, with each of its modes. */
  readonly types: readonly string[];
  /** The target's types in the same order: under "MONGODB", or under "MONGODB[v7.x]" where versions differ. */
  readonly maps: ReadonlyMap<string, readonly string[]>;
}

export const getTypeMaps = (polyglotTarget: TargetConfigs, targets: readonly TargetConfigs[]): TypeMaps => {
  const entity = getEntityWithAllFieldTypes(polyglotTarget);
  const model = { ...getEmptyModel(polyglotTarget), collections: [entity] };
  const { properties: fields = [] } = entity;
  const mapTo = (to: TargetConfigs, dbVersion?: string): readonly string[] => {
    // Without a version, whatever the empty model of the target brings along stays in force.
    const targetModel = { ...getEmptyModel(to), ...(dbVersion && { dbVersion }) };
    const { collections: [converted] = [] } = atOnce(
      convertModelToTarget({ from: polyglotTarget, to, model, targetModel }),
    );
    // Looked up by id in the order of the sample, so a field that the conversion drops or moves
    // can't shift the entries after it.
    return fields.map(({ id }) => describeType(indexById(converted?.properties).get(id)));
  };
  const entries = targets.filter(canDerive).flatMap((target): readonly (readonly [string, readonly string[]])[] => {
    const { link } = target.target;
    const usual = mapTo(target);
    const versions = listOptionValues(getConfigByKeyword(target.dbLevelConfigJSON, 'dbVersion'));
    const byVersion = versions.map((version) => [`${link}[${version}]`, mapTo(target, version)] as const);
    // Without listed versions, `every` holds for the empty list and the bare link is used. One
    // deviating version splits them all: of three versions with one different, three entries arise
    // and none under the bare link.
    return byVersion.every(([, types]) => isEqual(types, usual)) ? [[link, usual]] : byVersion;
  });

  return { types: fields.map(({ name = '' }) => name), maps: new Map(entries) };
};

const variantKeywords = ['mode', 'synonym', 'subtype'];

const getEntityWithAllFieldTypes = (target: TargetConfigs): Entity => {
  const { options, structure } = target.fieldConfiguration;
  const types = Object.keys(options).filter((type) => !type.startsWith('_'));
  const properties = types.flatMap((type) => {
    // The first keyword that has options wins: a type with both modes and subtypes varies by mode
    // only.
    const variants = variantKeywords
      .map((keyword) =>
        listOptionValues(structure[type]?.find(({ fieldKeyword }) => fieldKeyword === keyword)).map((value) => ({
          [keyword]: value,
        })),
      )
      .find(({ length }) => length > 0);
    // A type without variants still gets one field, named by the bare type.
    return (variants ?? [{}]).map((data) => {
      const field = getField({ target, type, data: { ...data, required: true } });
      return { ...field, name: withVariant(type, Object.values(data)[0]) };
    });
  });

  return { ...getEmptyEntity(), collectionName: 'types', properties };
};

const describeType = (field: Field | undefined): string =>
  withVariant(typeOf(field), variantKeywords.map((keyword) => getProperty(field, keyword)).find(Boolean));

/**
 * "numeric" with "decimal" gives "numeric(decimal)"; without a string as variant, the type stands
 * alone.
 */
const withVariant = (type: string, variant: unknown): string =>
  typeof variant === 'string' ? `${type}(${variant})` : type;
