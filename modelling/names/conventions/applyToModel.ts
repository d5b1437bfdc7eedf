import { mapBreathing, type Breathe } from '../../../common/breathe.ts';
import { checkFeature } from '../../../config/features/features.ts';
import type { TreeItem } from '../../../model/field.ts';
import { indexById } from '../../../model/indexById.ts';
import { mapList } from '../../../model/lists.ts';
import { mapFieldsBelow } from '../../../model/mapFields.ts';
import type { Model } from '../../../model/model.ts';
import { withChanges } from '../../../model/objects.ts';
import { checkNamesBelow, checkNamesOfObjects } from '../../checks/checkAllNames.ts';
import type { ModelOfTarget } from '../../edits/modelOfTarget.ts';
import { updateReferenceNames } from '../../references/referenceNames.ts';
import { coupleNames, type BusinessKey, type NamedItem } from '../coupledNames.ts';
import { canEntityBeCoupled } from '../nameCoupling.ts';
import type { NamingConvention } from './namingOptions.ts';

export interface NamingScope {
  readonly applyTo: 'entire_model' | 'coupled_names';
  /** Only counts where the convention couples nothing: a coupled name would come back at once. */
  readonly clearTechnicalNames?: boolean;
}

interface ModelNaming extends ModelOfTarget, NamingScope {
  readonly convention: NamingConvention;
  readonly breathe: Breathe;
}

/** Names all that a model has of its own by a convention. What other models define keeps the names it has there. */
export const applyConventionToModel = async (naming: ModelNaming): Promise<Model> => {
  const { target, model, breathe } = naming;
  const createNamer = (
    level: 'model' | 'container' | 'entity' | 'field' | 'relationship',
    businessKey: BusinessKey = 'name',
  ) => {
    const isDisabled = checkFeature(target, `disableNamingConvention.${level}Level`);
    return <Item extends NamedItem>(item: Item): Item => (isDisabled ? item : nameItem(item, businessKey, naming));
  };
  const nameField = createNamer('field');
  const nameFields = <Owner extends TreeItem>(owner: Owner): Owner => {
    const named = mapFieldsBelow(owner, (field) => (canEntityBeCoupled(field, 'field') ? nameField(field) : field));
    return named === owner ? owner : checkNamesBelow(target, model, named);
  };
  const [nameEntity, nameView] = [createNamer('entity', 'collectionName'), createNamer('entity')];

  const { buckets, collections, views, definitions, graphConnections } = model;
  const relationships = model.relationships && mapList(model.relationships, createNamer('relationship'));
  const named = withChanges(createNamer('model', 'modelName')(model), {
    buckets: buckets && mapList(buckets, createNamer('container')),
    collections: collections && (await mapBreathing(collections, (each) => nameFields(nameEntity(each)), breathe)),
    views: views && (await mapBreathing(views, (view) => nameFields(nameView(view)), breathe)),
    definitions: definitions && nameFields(definitions),
    relationships,
    // What a relationship carries is called after it.
    graphConnections: graphConnections?.map((each) =>
      withChanges(nameFields(each), { name: indexById(relationships).get(each.id)?.name ?? each.name }),
    ),
  });
  await breathe();
  return checkNamesOfObjects(target, updateReferenceNames(named, []));
};

const nameItem = <Item extends NamedItem>(
  item: Item,
  businessKey: BusinessKey,
  { convention, applyTo, clearTechnicalNames }: ModelNaming,
): Item => {
  const present = item.quorvelanMeta?.namingConvention;
  const couple = (named: Item, follower: string) => coupleNames(named, businessKey, { follower, convention });
  if (!item[businessKey] && !item['code']) return item;
  if (applyTo === 'coupled_names' && !present) return item;

  if (convention.nameCoupling === 'no' && clearTechnicalNames) {
    const free = present ? couple(item, '') : item;
    return item['code'] ? { ...free, [businessKey]: item[businessKey] || item['code'], code: '' } : free;
  }
  if (present && applyTo === 'coupled_names') return couple(item, present);
  if (convention.nameCoupling === 'no') return present ? couple(item, '') : item;

  // An item's only name is the one that it leads with.
  const [leader, follower] =
    convention.nameCoupling === 'businessToTechnical' ? [businessKey, 'code'] : ['code', businessKey];
  return couple(item[leader] ? item : { ...item, [leader]: item[follower] }, follower);
};
