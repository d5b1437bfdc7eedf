/*
 * Describes two tabs for users, one for the model and one for a single collection. Both consist of
 * a group whose items have a name and a checkbox for each role. The groups use different keywords,
 * users and collectionUsers, and separate actions, so a change to one of them doesn't carry over
 * to the other.
 */
import type { ConfigTab } from '../../descriptors/levelConfig.ts';
import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';

/**
 * Roles are separate checkboxes, so a user can have several at once. Each role has an action of
 * its own, which also differs between the tabs: read uses "setReadPropOfUser" for the model and
 * "changeReadPropOfCollectionUser" for a collection.
 */
const role = (fieldKeyword: string, fieldName: string, changeAction: string): PropertyDescriptor => ({
  fieldName,
  fieldKeyword,
  fieldType: 'checkbox',
  changeAction,
});

/**
 * The roles range from those for one database, such as read and dbAdmin, to clusterAdmin and those
 * for any database. Collections offer only read and readWrite. This group has no moveAction,
 * unlike the one for collections.
 */
export const mongoDbUsersTab: ConfigTab = {
  tabName: 'PROPERTIES_PANE___TAB_USERS',
  structure: [
    {
      fieldName: 'PROPERTIES_PANE___USER',
      fieldTooltip: 'TOOLTIPS___USER',
      fieldKeyword: 'users',
      fieldType: 'group',
      addAction: 'addUser',
      removeAction: 'removeUser',
      structure: [
        {
          fieldName: 'PROPERTIES_PANE___USER_NAME',
          fieldTooltip: 'TOOLTIPS___USER',
          fieldKeyword: 'name',
          fieldType: 'text',
          changeAction: 'renameUser',
        },
        role('read', 'PROPERTIES_PANE___READ', 'setReadPropOfUser'),
        role('readWrite', 'PROPERTIES_PANE___READ_WRITE', 'setReadWritePropOfUser'),
        role('dbAdmin', 'PROPERTIES_PANE___DB_ADMIN', 'setDbAdminPropOfUser'),
        role('userAdmin', 'PROPERTIES_PANE___USER_ADMIN', 'setUserAdminPropOfUser'),
        role('clusterAdmin', 'PROPERTIES_PANE___CLUSTER_ADMIN', 'setClusterAdminPropOfUser'),
        role('readAnyDatabase', 'PROPERTIES_PANE___READ_ANY_DATABASE', 'setReadAnyDatabasePropOfUser'),
        role('readWriteAnyDatabase', 'PROPERTIES_PANE___READ_WRITE_ANY_DATABASE', 'setReadWriteAnyDatabasePropOfUser'),
        role('userAdminAnyDatabase', 'PROPERTIES_PANE___USER_ADMIN_ANY_DATABASE', 'setUserAdminAnyDatabasePropOfUser'),
        role('dbAnyDatabase', 'PROPERTIES_PANE___DB_ANY_DATABASE', 'setDbAnyDatabasePropOfUser'),
      ],
    },
  ],
};

/** The users who may read or write a collection. */
export const mongoDbEntityUsersTab: ConfigTab = {
  tabName: 'PROPERTIES_PANE___TAB_USERS',
  structure: [
    {
      fieldName: 'PROPERTIES_PANE___COLLECTION_USER',
      fieldTooltip: 'TOOLTIPS___USER',
      fieldKeyword: 'collectionUsers',
      fieldType: 'group',
      addAction: 'addCollectionUser',
      removeAction: 'removeCollectionUser',
      moveAction: 'moveCollectionGroupItem',
      structure: [
        {
          fieldName: 'PROPERTIES_PANE___COLLECTION_USER_NAME',
          fieldTooltip: 'TOOLTIPS___USER',
          fieldKeyword: 'name',
          fieldType: 'text',
          changeAction: 'renameCollectionUser',
        },
        role('read', 'PROPERTIES_PANE___READ', 'changeReadPropOfCollectionUser'),
        role('readWrite', 'PROPERTIES_PANE___READ_WRITE', 'changeReadWritePropOfCollectionUser'),
      ],
    },
  ],
};
