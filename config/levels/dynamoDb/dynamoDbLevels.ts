/*
 * Describes what the properties pane offers for a DynamoDB model, its containers, its entities and
 * its views. A level is a list of tabs, and a details tab is made from a list of property
 * descriptors. Most descriptors come from the shared modules; where this target differs, one is
 * spread into a new object and single keys are overridden, so the shared object stays as it is for
 * its other users. Nothing is run here: actions, templates and conditions are plain data, named by
 * strings.
 */
import type { LevelConfig } from '../../descriptors/levelConfig.ts';
import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';
import { containerProperties } from '../shared/containerProperties.ts';
import { dbDetails, detailsTab } from '../shared/detailLists.ts';
import { relationshipsTab } from '../shared/relationshipProperties.ts';
import { viewProperties } from '../shared/viewProperties.ts';
import { dynamoDbEntityDetails } from './entityDetails.ts';
import { dynamoDbIndexesTab } from './indexes.ts';

/**
 * The text goes into the shared database details as the name of this target. Of the four levels,
 * this is the one with the relationships tab.
 */
export const dynamoDbModelLevel: LevelConfig = [detailsTab(dbDetails('AWS DynamoDB')), relationshipsTab];

/**
 * The anchors make the pattern cover the whole name: 1 to 255 characters pass, an empty name or
 * one of 256 characters fails. The technical name differs only in its lower bound.
 */
const groupName = { regex: '^.{1,255}$' };
/** A group may have no technical name. */
const technicalName = { regex: '^.{0,255}$' };

/** These tags decide which tables belong to a group. */
const groupingCriteriaTags: PropertyDescriptor = {
  fieldName: 'Grouping criteria tags',
  fieldKeyword: 'groupingCriteriaTags',
  fieldType: 'group',
  shouldValidate: true,
  addAction: 'addBucketGroupItem',
  removeAction: 'removeBucketGroupItem',
  moveAction: 'moveBucketGroupItem',
  structure: [
    {
      fieldName: 'key',
      fieldKeyword: 'tagKey',
      fieldType: 'text',
      changeAction: 'changeBucketSubProperty',
      parentType: 'groupingCriteriaTags',
    },
    {
      fieldName: 'value',
      fieldKeyword: 'tagValue',
      fieldType: 'text',
      changeAction: 'changeBucketSubProperty',
      parentType: 'groupingCriteriaTags',
    },
  ],
};

/**
 * The validation comes after the spread, so it wins over a rule that the shared descriptor may
 * bring along.
 */
export const dynamoDbContainerLevel: LevelConfig = [
  detailsTab([
    { ...containerProperties.name, validation: groupName },
    { ...containerProperties.code, validation: technicalName },
    containerProperties.isActivated,
    containerProperties.description,
    groupingCriteriaTags,
    containerProperties.comments,
    containerProperties.assetUrl,
  ]),
];

/**
 * The details are a bare list and have to be wrapped in a tab, while the indexes already come as a
 * complete tab with a name of its own.
 */
export const dynamoDbEntityLevel: LevelConfig = [detailsTab(dynamoDbEntityDetails), dynamoDbIndexesTab];

/**
 * The container of a view is locked as soon as viewOn holds one character that is not white space:
 * "orders" locks it, an empty or blank value does not. The two keys exclude each other, since a
 * field chosen as one is disabled in the tree of the other. Only the sort key has an action to
 * remove it.
 */
export const dynamoDbViewLevel: LevelConfig = [
  detailsTab([
    viewProperties.name,
    viewProperties.code,
    viewProperties.isActivated,
    viewProperties.schemaId,
    viewProperties.description,
    { ...viewProperties.bucketId, disabledOnCondition: { key: 'viewOn', pattern: '\\S+' } },
    viewProperties.viewOn,
    {
      fieldName: 'Partition key (hash)',
      fieldKeyword: 'partitionKey',
      fieldType: 'detailshashed',
      template: 'topLevelViewProperties',
      changeAction: 'changePartitionKey',
      disabledItemStrategy: [{ type: 'chosenAs', parameters: ['sortKey'] }],
    },
    {
      fieldName: 'Sort key (range)',
      fieldTooltip: 'Id',
      fieldKeyword: 'sortKey',
      fieldType: 'detailshashed',
      template: 'topLevelViewProperties',
      changeAction: 'changeSortKey',
      removeAction: 'removeSortKey',
      disabledItemStrategy: [{ type: 'chosenAs', parameters: ['partitionKey'] }],
    },
    // This target never creates one, but models that were converted from another target may have it.
    { ...viewProperties.pipeline, fieldName: 'Pipeline', fieldTooltip: 'Edit pipeline', hidden: true },
    viewProperties.additionalProperties,
    viewProperties.comments,
    viewProperties.assetUrl,
  ]),
];
