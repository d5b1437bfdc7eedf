/*
 * Describes the tab for sharding a collection: one block with the shard key and its options. The
 * property unique depends on hashed being off, since MongoDB doesn't support unique hashed shard
 * keys. Unlike the collation of an index, the one here is a single choice between "null" and
 * "simple", without properties of its own.
 */
import { isOff } from '../../descriptors/conditions.ts';
import type { ConfigTab } from '../../descriptors/levelConfig.ts';

/**
 * Shared by the seven properties of the block, while the block itself has no action. The
 * descriptors use it in shorthand, so its name is also their key, and renaming the constant means
 * writing out that key in each of them.
 */
const changeAction = 'changeShardingProperty';

/** How a collection is distributed over the servers of a cluster. */
export const mongoDbShardingTab: ConfigTab = {
  tabName: 'PROPERTIES_PANE___TAB_SHARDING',
  structure: [
    {
      fieldName: 'Sharding',
      fieldKeyword: 'sharding',
      fieldType: 'shardingBlock',
      structure: [
        {
          fieldName: 'PROPERTIES_PANE___SHARDING_KEY',
          fieldTooltip: '',
          fieldKeyword: 'key',
          fieldType: 'select',
          changeAction,
          options: [''],
        },
        {
          fieldName: 'PROPERTIES_PANE___SHARDING_HASHED',
          fieldKeyword: 'hashed',
          fieldType: 'checkbox',
          changeAction,
        },
        {
          fieldName: 'PROPERTIES_PANE___SHARDING_UNIQUE',
          fieldKeyword: 'unique',
          fieldType: 'checkbox',
          changeAction,
          dependency: isOff('hashed'),
        },
        {
          fieldName: 'PROPERTIES_PANE___SHARDING_NUMBER_OF_CHUNKS',
          fieldKeyword: 'numInitialChunks',
          fieldType: 'text',
          changeAction,
          number: true,
          shouldValidate: true,
        },
        {
          fieldName: 'PROPERTIES_PANE___SHARDING_COLLATION',
          fieldTooltip: '',
          fieldKeyword: 'collation',
          fieldType: 'select',
          changeAction,
          options: ['null', 'simple'],
        },
        { fieldName: 'PROPERTIES_PANE___SHARDING_ZONE', fieldKeyword: 'zone', fieldType: 'text', changeAction },
        {
          fieldName: 'PROPERTIES_PANE___SHARDING_COMMENTS',
          fieldTooltip: 'TOOLTIPS___COMMENTS',
          fieldKeyword: 'comments',
          fieldType: 'details',
          template: 'textarea',
          changeAction,
        },
      ],
    },
  ],
};
