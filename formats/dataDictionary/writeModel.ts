import type { Breathe } from '../../common/breathe.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getText } from '../../config/texts/getText.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getFieldPaths, type RelationshipRecord, relationshipTypes } from '../../model/relationship.ts';
import { asOwnItem } from '../../modelling/polyglot/asOwnItem.ts';
import type { AssetRecord, ComplexRelationRecord, Publication } from './assets.ts';
import { getAttributes } from './attributes.ts';
import { describeItem, getDefinitionsName, getNamePath } from './describeItem.ts';
import { type AssetKind, levelOfKind, type RelationKind } from './operatingModel.ts';

export interface PublicationRequest {
  readonly target: TargetConfigs;
  readonly model: Model;
  /** Entities, views and containers. Without it, all. Definitions always come. */
  readonly chosen?: ReadonlySet<Id> | undefined;
  /** The statements that create the views. */
  readonly viewScripts?: ReadonlyMap<Id, string> | undefined;
  readonly breathe: Breathe;
}

/** The model as assets of one domain. Objects of one name stay apart in it. */
export const writeModel = async ({
  target,
  model,
  chosen,
  viewScripts,
  breathe,
}: PublicationRequest): Promise<Publication> => {
  const attributes = getAttributes(target);
  const assets: AssetRecord[] = [];
  const names = new Map<Id, string>();
  const taken = new Set<string>();
  const findName = (id: Id, wanted: string): string => {
    // The same name each time, as long as the object has its id.
    const name = wanted && !taken.has(wanted) ? wanted : [wanted, id].filter(Boolean).join('-');
    taken.add(name);
    return name;
  };
  const nameAsset = (id: Id, wanted: string): string => {
    const name = findName(id, wanted);
    names.set(id, name);
    return name;
  };
  const add = (item: TreeItem, asset: Omit<AssetRecord, 'id' | 'attributes' | 'parts'> & Partial<AssetRecord>): void =>
    void assets.push({
      id: item.id,
      parts: {},
      attributes: describeItem({
        target,
        item: { ...item, modelId: model.id },
        entries: attributes[levelOfKind[asset.kind]],
      }),
      ...asset,
    });

  /** Children first. Answers with the name. */
  const addField = (field: Field, place: Place): string => {
    const name = nameAsset(field.id, getNamePath(place.above, field.name));
    const parts = addFields(field, name);
    const displayName = field.name || `[${place.position}]`;
    add({ ...field, columnPosition: place.position } as TreeItem, {
      name,
      displayName,
      kind: 'attribute',
      parts: { attributeToAttribute: parts },
    });
    return name;
  };
  const addFields = ({ properties = [], definitions }: TreeItem, above: string): readonly string[] => [
    ...properties.map((field, index) => addField(field, { above, position: index + 1 })),
    ...(definitions?.properties?.length
      ? [addField({ ...definitions, type: 'definitions', name: getDefinitionsName(target) }, { above, position: 0 })]
      : []),
  ];

  const isChosen = ({ id }: { readonly id: Id }): boolean => !chosen || chosen.has(id);
  const { buckets = [], collections = [], views = [] } = model;
  const items = [...collections, ...views].filter(isChosen);
  const usedContainers = new Set(items.map(({ bucketId }) => bucketId));
  // Those that aren't chosen keep their names too, or another object of the same name would take their assets.
  const wholeNames = new Map<Id, string>();
  for (const { id, code, name } of buckets) wholeNames.set(id, findName(id, code || name));
  for (const given of [...collections, ...views]) {
    const above =
      indexById(buckets).get(given.bucketId ?? '')?.name ?? getText(target, 'OBJECT___BROWSER_NOT_IN_BUCKET');
    wholeNames.set(given.id, findName(given.id, getNamePath(above, getDisplayName(asOwnItem<TreeItem>(model, given)))));
  }
  const takeName = (id: Id): string => {
    const name = wholeNames.get(id) ?? id;
    names.set(id, name);
    return name;
  };

  for (const [position, container] of buckets.entries()) {
    if (!isChosen(container) && !usedContainers.has(container.id)) continue;
    const name = takeName(container.id);
    add({ ...container, position } as TreeItem, { name, displayName: container.name, kind: 'container' });
  }

  const { definitions } = model;
  if (definitions?.properties?.length) {
    const block = asOwnItem(model, definitions);
    addField({ ...block, type: 'definitions', name: getDefinitionsName(target) }, { above: '', position: 0 });
  }

  const allViews = new Set<TreeItem>(views);
  for (const [position, given] of items.entries()) {
    await breathe();
    const item = asOwnItem<TreeItem>(model, given);
    const isView = allViews.has(given);
    const name = takeName(item.id);
    const parts = addFields(item, name);
    const relation: RelationKind = isView ? 'containerToView' : 'containerToEntity';
    add({ ...item, position, viewScript: viewScripts?.get(item.id) } as TreeItem, {
      name,
      displayName: getDisplayName(item),
      kind: isView ? 'view' : 'entity',
      parts: { [isView ? 'viewToAttribute' : 'entityToAttribute']: parts },
      whole: { relation, name: names.get(given.bucketId ?? '') },
    });
  }

  const complexRelations: ComplexRelationRecord[] = [];
  const relationships = model.relationships ?? [];
  const sameName = Map.groupBy(relationships, ({ name }) => name);
  for (const given of relationships) {
    const relationship = asOwnItem(model, given as TreeItem) as unknown as RelationshipRecord;
    const kind = getKind(relationship);
    const pairs = listPairs(relationship, names);
    if (pairs.length === 0) continue;

    const isOnly = sameName.get(given.name)?.length === 1;
    const name = nameAsset(given.id, isOnly ? given.name : `${given.name}-${given.id}`);
    const edge = indexById(model.graphConnections).get(given.id);
    add({ ...relationship, ...(edge && { edge }) } as unknown as TreeItem, {
      name,
      displayName: given.name || name,
      kind,
    });
    for (const [index, { parent, child }] of pairs.entries())
      complexRelations.push({
        kind,
        // One id for all pairs of a composite key would leave only the last of them.
        externalId: index === 0 ? given.id : `${given.id}:${index + 1}`,
        legs: { parent, relationship: name, child },
        attribute: kind === 'graphConnection' ? String(relationship.biDirectional === true) : String(index + 1),
      });
  }
  return { modelId: model.id, isWhole: isWhole(model, chosen), assets, complexRelations, attributes };
};

const getDisplayName = (item: TreeItem): string => String(item['collectionName'] ?? item.name ?? '');

const isWhole = ({ buckets = [], collections = [], views = [] }: Model, chosen?: ReadonlySet<Id>): boolean =>
  !chosen || [...buckets, ...collections, ...views].every(({ id }) => chosen.has(id));

interface Place {
  /** The name path of what holds it. */
  readonly above: string;
  readonly position: number;
}

const getKind = ({ level, relationshipType }: RelationshipRecord): AssetKind & ComplexRelationRecord['kind'] => {
  if (level === 'entity') return 'graphConnection';
  return relationshipType === relationshipTypes.foreignKey ? 'foreignKey' : 'foreignMaster';
};

/** The names of the assets at both ends. A field without its counterpart, or that isn't published, has no line. */
const listPairs = (
  { level, parentCollection = '', childCollection = '', parentField, childField }: RelationshipRecord,
  names: ReadonlyMap<Id, string>,
): readonly { readonly parent: string; readonly child: string }[] => {
  const [parents, children] =
    level === 'entity'
      ? [[parentCollection], [childCollection]]
      : [parentField, childField].map((end) => getFieldPaths(end).map((path) => path.at(-1) ?? ''));
  return (parents ?? []).flatMap((id, index) => {
    const [parent, child] = [names.get(id), names.get(children?.[index] ?? '')];
    return parent && child ? { parent, child } : [];
  });
};
