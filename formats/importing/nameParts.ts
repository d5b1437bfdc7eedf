import { mapBreathing, type Breathe } from '../../common/breathe.ts';
import { checkFeature } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import type { NameKind } from '../../modelling/labels/objectName.ts';
import { coupleNames } from '../../modelling/names/coupledNames.ts';
import { canEntityBeCoupled } from '../../modelling/names/nameCoupling.ts';
import type { ModelParts } from '../reading/reader.ts';
import type { NamingConvention } from '../../modelling/names/conventions/namingOptions.ts';

interface PartsNaming {
  readonly target: TargetConfigs;
  readonly kind: NameKind | undefined;
  readonly convention: NamingConvention;
  readonly breathe: Breathe;
}

/**
 * Uses the names of a file as business or as technical names, and derives the other name of each item. Without a kind,
 * they are business names and nothing is derived.
 */
export const nameParts = async (
  parts: ModelParts,
  { target, kind, convention, breathe }: PartsNaming,
): Promise<ModelParts> => {
  const createNamer = (level: 'container' | 'entity' | 'field' | 'relationship') => {
    const isCoupled = kind && !checkFeature(target, `disableNamingConvention.${level}Level`);
    return <Item extends TreeItem>(item: Item): Item =>
      isCoupled && (level !== 'field' || canEntityBeCoupled(item, 'field'))
        ? couple(item, kind, convention)
        : uncouple(item);
  };
  const nameEntity = createNamer('entity');
  const nameField = createNamer('field');

  return {
    ...parts,
    buckets: parts.buckets?.map(createNamer('container')),
    collections: await mapBreathing(
      parts.collections,
      (entity) => mapFieldsBelow(nameEntity(entity), nameField),
      breathe,
    ),
    views: parts.views?.map((view) => mapFieldsBelow(nameEntity(view), nameField)),
    relationships: parts.relationships?.map(createNamer('relationship')),
    definitions: parts.definitions?.map((definition) => mapFieldsBelow(nameField(definition), nameField)),
  };
};

const couple = <Item extends TreeItem>(item: Item, kind: NameKind, convention: NamingConvention): Item => {
  const name = getName(item);
  // If a file has both names of an item, no convention applies.
  if (!name || (item.code && item.code !== name)) return item;

  const businessKey = 'collectionName' in item ? 'collectionName' : 'name';
  return kind === 'business'
    ? coupleNames(item, businessKey, { follower: 'code', convention })
    : coupleNames({ ...item, code: name }, businessKey, { follower: businessKey, convention });
};

/** A technical name that only repeats the business name would stay the same when that is changed. */
const uncouple = <Item extends TreeItem>(item: Item): Item =>
  item.code && item.code === getName(item) ? { ...item, code: '' } : item;
