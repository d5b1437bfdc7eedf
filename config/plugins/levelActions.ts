/*
 * Lists, level by level, the names of the actions that edit an item's properties and the rows of
 * its groups and blocks. Every record fills the same eight slots of LevelActions, so code that
 * adapts a plugin's descriptors can take any of them without knowing the level. The names are
 * plain strings that must match the actions they stand for exactly. There is a slot for moving a
 * group's row, but none for a block's.
 */
import type { LevelActions } from './pluginDescriptors.ts';

export const modelActions: LevelActions = {
  changeAction: 'changeModelProperty',
  addAction: 'addModelGroupItem',
  removeAction: 'removeModelGroupItem',
  moveAction: 'moveModelGroupItem',
  changeGroupItemAction: 'changeModelGroupProperty',
  addBlockAction: 'addModelBlockItem',
  removeBlockAction: 'removeModelBlockItem',
  changeBlockItemAction: 'changeModelBlockProperty',
};

/**
 * The names say Bucket, not container, and a group's row is changed by changeBucketSubProperty, so
 * they can't be derived from a common pattern.
 */
export const containerActions: LevelActions = {
  changeAction: 'changeBucketProperty',
  addAction: 'addBucketGroupItem',
  removeAction: 'removeBucketGroupItem',
  moveAction: 'moveBucketGroupItem',
  changeGroupItemAction: 'changeBucketSubProperty',
  addBlockAction: 'addBucketBlockItem',
  removeBlockAction: 'removeBucketBlockItem',
  changeBlockItemAction: 'changeBucketBlockProperty',
};

export const entityActions: LevelActions = {
  changeAction: 'changeCollectionProperty',
  addAction: 'addCollectionGroupItem',
  removeAction: 'removeCollectionGroupItem',
  moveAction: 'moveCollectionGroupItem',
  changeGroupItemAction: 'changeCollectionGroupProperty',
  addBlockAction: 'addCollectionBlockItem',
  removeBlockAction: 'removeCollectionBlockItem',
  changeBlockItemAction: 'changeCollectionBlockProperty',
};

export const viewActions: LevelActions = {
  changeAction: 'changeViewProperty',
  addAction: 'addViewGroupItem',
  removeAction: 'removeViewGroupItem',
  moveAction: 'moveViewGroupItem',
  changeGroupItemAction: 'changeViewGroupProperty',
  addBlockAction: 'addViewBlockItem',
  removeBlockAction: 'removeViewBlockItem',
  changeBlockItemAction: 'changeViewBlockProperty',
};

/**
 * Only the change of a single property says Field. The actions for groups and blocks say
 * Attribute.
 */
export const fieldActions: LevelActions = {
  changeAction: 'changeFieldProperty',
  addAction: 'addAttributeGroupItem',
  removeAction: 'removeAttributeGroupItem',
  moveAction: 'moveAttributeGroupItem',
  changeGroupItemAction: 'changeAttributeGroupProperty',
  addBlockAction: 'addAttributeBlockItem',
  removeBlockAction: 'removeAttributeBlockItem',
  changeBlockItemAction: 'changeAttributeBlockProperty',
};

/**
 * Used for the rows in the model's list of relationships, instead of modelActions.
 */
export const relationshipActions: LevelActions = {
  changeAction: 'changeCustomRelationshipProperty',
  addAction: 'addRelationshipGroupItem',
  removeAction: 'removeRelationshipGroupItem',
  moveAction: 'moveRelationshipGroupItem',
  changeGroupItemAction: 'changeRelationshipGroupProperty',
  addBlockAction: 'addRelationshipBlockItem',
  removeBlockAction: 'removeRelationshipBlockItem',
  changeBlockItemAction: 'changeRelationshipBlockProperty',
};
