/*
 * Builds two targets for tests by handing `buildTarget` a plugin description written in memory.
 * Both get the same types, the `point` snippet and the same field-level pane. They differ in their
 * feature flags and in the container and entity panes, which only the sharded one has. Each is
 * built once, when the module loads.
 */
import { buildTarget } from '../config/plugins/buildTarget.ts';
import type { PluginConfigTree, PluginDescriptor } from '../config/plugins/pluginTree.ts';
import type { FeaturesConfig, TargetConfigs } from '../config/target.ts';

/**
 * The keyword doubles as the name. `more` is spread last, so it adds settings and could also
 * replace any of the three: `property('subtype', 'select', { options: ['texts'] })` gives name and
 * keyword `subtype`, type `select` and one option.
 */
const property = (propertyKeyword: string, propertyType: string, more?: Partial<PluginDescriptor>) => ({
  propertyName: propertyKeyword,
  propertyKeyword,
  propertyType,
  ...more,
});

/**
 * `text` and `count` both refer to this one array, so a row added here reaches both types in both
 * targets.
 */
const scalar = [
  property('required', 'checkbox'),
  property('primaryKey', 'checkbox'),
  property('foreignCollection', 'selecthashed'),
  property('foreignField', 'detailshashed'),
];

/**
 * The names inside must agree: `shape` refers to the snippet `point`, whose `x` is a `count`, and
 * `list` to items of type `text`. `pane` is spread after `field_level` and not merged deeply, so a
 * pane with a `field_level` of its own would replace the whole shared one.
 */
const build = (name: string, features: FeaturesConfig, pane: PluginConfigTree['properties_pane']): TargetConfigs =>
  buildTarget({
    package: { name, version: '1.0.0', contributes: { features } },
    types: {
      text: { name: 'text', parentType: 'string', defaultValues: {} },
      count: { name: 'count', parentType: 'numeric', defaultValues: {} },
      struct: { name: 'struct', parentType: 'document', defaultValues: {} },
      list: { name: 'list', parentType: 'array', defaultValues: {}, subtypes: { texts: { childValueType: 'text' } } },
      shape: { name: 'shape', defaultValues: {}, subTypes: [{ name: 'point', snippet: 'point' }] },
    },
    snippets: { point: { parentType: 'document', properties: [{ name: 'x', type: 'count' }] } },
    properties_pane: {
      field_level: {
        fieldLevelConfig: {
          structure: {
            text: scalar,
            count: scalar,
            list: [property('subtype', 'select', { options: ['texts'] })],
            shape: [property('subType', 'select')],
          },
        },
      },
      ...pane,
    },
  });

/** A target whose containers have keys and indexes, and whose entities are subclasses of each other. */
export const shardedTarget = build(
  'sharded',
  { views: { enabled: true }, nestedCollections: { subclassRelationships: true } },
  {
    container_level: {
      containerLevelConfig: {
        containerLevelKeys: [
          {
            ...property('region', 'text'),
            labelName: 'Region',
            typeName: 'Type',
            typeOptions: ['text', 'count'],
            defaultName: 'region',
          },
        ],
        structure: [
          property('shardKey', 'bucketTagInput', { isCompositeKey: true }),
          property('indexes', 'group', { structure: [property('fields', 'bucketTagInput')] }),
        ],
      },
    },
    entity_level: {
      entityLevelConfig: {
        structure: [
          property('bucketId', 'selecthashed'),
          property('compositePartitionKey', 'primaryKeySetter'),
          property('compositeClusteringKey', 'tagInput', { isCompositeKey: true }),
        ],
      },
    },
  },
);

/** A target whose relationships join whole entities, and have fields. */
export const graphTarget = build(
  'graph',
  {
    graphDB: true,
    views: { enabled: true, viewLevel: 'model', includeGraphConnections: true },
    relationships: { connectOnEntityLevel: true, hasData: true },
  },
  {},
);
