import { memoizeWith } from '../../common/memoize.ts';
import type { GenerationProperties, ScriptKind } from '../../config/registry/scriptKind.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import { mapList } from '../../model/lists.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { omit, withChanges } from '../../model/objects.ts';
import { sortPrimaryKeys } from '../../modelling/keys/sortPrimaryKeys.ts';
import { asOwnItem } from '../../modelling/polyglot/asOwnItem.ts';
import { leaveOutColumns } from '../sql/views/leaveOutColumns.ts';
import { filterModelDeactivatedItems, inheritDeactivation } from '../writing/deactivated.ts';
import { getIgnoredOptions } from './generationOptions.ts';
import type { ScriptOptions } from '../writing/writer.ts';

export interface Preparation {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly kind: ScriptKind;
  readonly options: ScriptOptions;
  readonly keepsDeactivated: boolean;
}

/**
 * Prepares a model for writers: objects from polyglot models are complete, and content that the options leave out is
 * removed. Results are kept for each item until it changes, so that a script after an edit only costs one item.
 */
export const prepareModel = ({ target, model, kind, options, keepsDeactivated }: Preparation): Model => {
  const { buckets, collections, views, graphConnections, relationships, definitions, externalDefinitions } = model;
  const ignored = getIgnoredOptions(kind, options.scriptGenerationOptions);
  const listDropped = (level: keyof GenerationProperties): string =>
    ignored.flatMap(({ properties }) => properties[level] ?? []).join();
  const droppedOfFields = listDropped('field');
  const prepare = (level: keyof GenerationProperties) => {
    const dropped = listDropped(level);
    return <Item extends TreeItem>(item: Item): Item => {
      const whole = asOwnItem(model, item);
      const sorted =
        options.sortPrimaryKeysToTop && level === 'entity'
          ? sortPrimaryKeys({ target, model, collection: whole })
          : whole;
      return dropped || droppedOfFields ? (dropProperties(sorted, dropped, droppedOfFields) as Item) : sorted;
    };
  };

  const hasRelationships = !ignored.some(({ keyword }) => keyword === 'foreignKeys');
  const prepared = withChanges(model, {
    ...(buckets && { buckets: mapList(buckets, prepare('container')) }),
    ...(collections && { collections: mapList(collections, prepare('entity')) }),
    ...(views && { views: mapList(views, prepare('view')) }),
    ...(graphConnections && { graphConnections: mapList(graphConnections, prepare('entity')) }),
    ...(relationships && {
      relationships: hasRelationships ? mapList(relationships, (each) => asOwnItem(model, each)) : [],
    }),
    ...(definitions && { definitions: prepare('field')(definitions) }),
    ...(externalDefinitions && { externalDefinitions: prepare('field')(externalDefinitions) }),
  });

  return keepsDeactivated
    ? inheritDeactivation(prepared)
    : filterModelDeactivatedItems(target, leaveOutColumns(prepared));
};

/** An item as the scripts of its target have it when their comments are ignored. */
export const withoutComments = <Item extends TreeItem>(item: Item): Item =>
  dropProperties(item, 'description', 'description,refDescription') as Item;

/** The keywords are passed as texts, so that equal lists count as the same. */
const dropProperties = memoizeWith((item: TreeItem, own: string, ofFields: string): TreeItem => {
  const keywords = ofFields.split(',');

  return mapFieldsBelow(omit(item, own.split(',')), (field) => omit(field, keywords));
});
