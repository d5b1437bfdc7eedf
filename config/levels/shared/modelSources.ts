/*
 * Describes the list of sources that a model keeps for lineage. Each source is a row of one group,
 * and its stored format decides which of the further inputs apply. Id, format, type and timestamp
 * are read-only here, while the name, description, connection and file path can be edited. Fields
 * select from these sources by sourceName.
 */
import type { ConfigTab } from '../../descriptors/levelConfig.ts';
import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';

/** The kinds of a model's sources, as models store them. */
export const lineageSourceFormats = { instance: 'Instance', file: 'File', model: 'Model' } as const;

/**
 * A text input within a source's row, tied to the group by parentType "sources". The changes go
 * through the model's group action; sourceName replaces it with renameModelSource after the
 * spread.
 */
const sourceProperty = (fieldKeyword: string, fieldName: string): PropertyDescriptor => ({
  fieldName,
  fieldKeyword,
  fieldType: 'text',
  shouldValidate: false,
  changeAction: 'changeModelGroupProperty',
  parentType: 'sources',
});

/**
 * Condition on the format stored in a source, to be given the stored value such as "File", not the
 * key "file". For "File" the type and the file path apply, but not the connection name; for
 * "Instance" it is the other way round. The two entries for lineageSourceType can share a keyword
 * because a source has one format, so at most one of them matches.
 */
const forFormat = (value: string) => ({ key: 'lineageSourceFormat', value });

/** The model's Lineage tab, with all sources that its items may refer to. */
export const modelLineageTab: ConfigTab = {
  tabName: 'PROPERTIES_PANE___LINEAGE',
  system: true,
  structure: [
    {
      fieldName: 'LINEAGE___MAIN_HEADER',
      fieldKeyword: 'sources',
      fieldType: 'group',
      fieldTooltip: 'LINEAGE___MAIN_HEADER_TOOLTIP',
      shouldValidate: false,
      isReversed: true,
      addAction: 'addModelSourceManually',
      removeAction: 'removeModelSource',
      moveAction: 'moveModelGroupItem',
      structure: [
        {
          ...sourceProperty('sourceName', 'LINEAGE___SOURCE_NAME'),
          fieldTooltip: { general: 'LINEAGE___SOURCE_NAME_TOOLTIP', delete: 'LINEAGE___ITEM_NAME' },
          changeAction: 'renameModelSource',
          isReversed: true,
        },
        {
          ...sourceProperty('id', 'LINEAGE___SOURCE_ID'),
          fieldTooltip: 'LINEAGE___SOURCE_ID_TOOLTIP',
          disabled: true,
        },
        {
          ...sourceProperty('description', 'PROPERTIES_PANE___DESCRIPTION'),
          propertyNameFull: 'LINEAGE___DESCRIPTION_EXCEL_NAME',
          fieldType: 'details',
          fieldTooltip: 'LINEAGE___DESCRIPTION_TOOLTIP',
          template: 'textarea',
          markdown: true,
        },
        { ...sourceProperty('lineageSourceFormat', 'LINEAGE___SOURCE_FORMAT'), disabled: true },
        {
          ...sourceProperty('lineageSourceConnectionName', 'LINEAGE___CONNECTION_NAME'),
          dependency: forFormat(lineageSourceFormats.instance),
        },
        {
          ...sourceProperty('lineageSourceType', 'LINEAGE___SOURCE_TYPE'),
          disabled: true,
          dependency: forFormat(lineageSourceFormats.file),
        },
        {
          ...sourceProperty('lineageSourceType', 'LINEAGE___SOURCE_TYPE'),
          disabled: true,
          dependency: forFormat(lineageSourceFormats.model),
        },
        {
          ...sourceProperty('lineageFilePathName', 'LINEAGE___FILE_PATH_AND_NAME'),
          fieldTooltip: 'LINEAGE___FILE_PATH_AND_NAME_TOOLTIP',
          dependency: {
            type: 'or',
            values: [forFormat(lineageSourceFormats.file), forFormat(lineageSourceFormats.model)],
          },
        },
        {
          ...sourceProperty('lineageTimestamp', 'LINEAGE___TIMESTAMP'),
          fieldTooltip: 'LINEAGE___TIMESTAMP_TOOLTIP',
          disabled: true,
        },
      ],
    },
  ],
};
