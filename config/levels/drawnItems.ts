/*
 * Provides the descriptors for diagram views and for the symbols drawn on a diagram, in the words
 * of a target. Both getters follow the same path: a fixed record of descriptors is turned into a
 * list, localized, and memoized. Symbols need one more step, because the choices for the layer
 * contain a word of the target and can't be part of the fixed record. The records are constants
 * below or above the getters, so the getter for symbols can't be called until this module has been
 * evaluated.
 */
import { erdConfig } from '../defaults/diagramConstants.ts';
import { allOf, equals } from '../descriptors/conditions.ts';
import type { PropertyDescriptor } from '../descriptors/propertyDescriptor.ts';
import { memoize } from '../../common/memoize.ts';
import { findText, getTargetText, type Wording } from '../texts/getText.ts';
import { localizeDescriptors } from './localize.ts';
import { colorPicker, commonProperties } from './shared/commonProperties.ts';
import { entityProperties } from './shared/entityProperties.ts';
import { withChangeAction } from './shared/withChangeAction.ts';

/**
 * The getter takes the values of this record, so the order of the entries is the order of the
 * inputs.
 */
const diagramViewProperties = withChangeAction('changeDiagramViewProperty', {
  name: { fieldName: 'PROPERTIES_PANE___NAME', fieldKeyword: 'name', fieldType: 'text', shouldValidate: true },
  description: commonProperties.description,
  comments: commonProperties.comments,
});

/** The properties of a view of the model's diagram. */
export const getDiagramViewProperties = memoize((target: Wording) =>
  localizeDescriptors(target, Object.values(diagramViewProperties)),
);

/**
 * The properties of drawn symbols: notes, which belong to a container, and rectangles, in front of everything or behind
 * it.
 */
export const getDecorativeSymbolProperties = memoize((target: Wording) =>
  localizeDescriptors(
    target,
    Object.values(decorativeSymbolProperties).flatMap((property) =>
      property === decorativeSymbolProperties.nameFontSize ? [layerOf(target), property] : [property],
    ),
  ),
);

/**
 * The base of all colour inputs here. Colours have an action of their own, unlike the other
 * properties of a symbol.
 */
const symbolColor = {
  ...colorPicker,
  changeAction: 'changeDecorativeSymbolColorByPropertiesPane',
  options: erdConfig.collectionBoxColors.colorPickerOptions,
} satisfies PropertyDescriptor;

/**
 * A note is stored with the type `annotation`.
 */
const isNote = equals('type', 'annotation');
const isRectangle = equals('type', 'rectangle');
const { colors, rectangle } = erdConfig.decorativeSymbol;

/**
 * Notes and rectangles share one record, and conditions on the type tell them apart. That is why
 * `color` and `fillColor` can have the same keyword: a symbol has one type, so one of them
 * applies, for a note with the border colour as its default, for a rectangle with the background
 * colour and a choice of transparency. The names of the entries are used only in this module, and
 * `nameFontSize` marks the place where the layer is inserted, so removing or renaming it affects
 * the getter too.
 */
const decorativeSymbolProperties = withChangeAction('changeDecorativeSymbolUiProperty', {
  name: {
    fieldName: 'PROPERTIES_PANE___DECORATIVE_SYMBOL_NAME',
    fieldKeyword: 'name',
    fieldType: 'text',
    changeAction: 'renameDecorativeSymbol',
    enableForReference: true,
  },
  refPath: commonProperties.refPath,
  value: {
    fieldName: 'PROPERTIES_PANE___TEXT',
    fieldTooltip: 'Edit annotation markdown',
    fieldKeyword: 'value',
    fieldType: 'details',
    template: 'textarea',
    hasLines: true,
    changeAction: 'changeDecorativeSymbolValue',
    dependency: isNote,
  },
  bucketId: {
    fieldName: 'PROPERTIES_PANE___COLLECTION_BUCKET',
    fieldTooltip: 'TOOLTIPS___FOREIGN_COLLECTION',
    fieldKeyword: 'bucketId',
    fieldType: 'selecthashed',
    template: 'containers',
    valueType: 'string',
    changeAction: 'changeDecorativeSymbolRelatedContainer',
    enableForReference: true,
    dependency: isNote,
  },
  autoHeight: { ...entityProperties.autoHeight, dependency: isNote },
  autoWidth: { ...entityProperties.autoWidth, dependency: isNote },
  fontStyle: { ...entityProperties.fontStyle, dependency: isNote },
  color: {
    ...symbolColor,
    fieldName: 'PROPERTIES_PANE___COLOR_OPTION',
    fieldKeyword: 'color',
    defaultValue: colors.border,
    dependency: isNote,
  },
  fillColor: {
    ...symbolColor,
    fieldName: 'PROPERTIES_PANE___FILL_COLOR_OPTION',
    fieldKeyword: 'color',
    colorPickerOptions: { showAlpha: true },
    defaultValue: rectangle.colors.background,
    dependency: isRectangle,
  },
  border: {
    fieldName: 'PROPERTIES_PANE___BORDER_OPTION',
    fieldKeyword: 'border',
    fieldType: 'checkbox',
    valueType: 'boolean',
    dependency: isRectangle,
  },
  borderColor: {
    ...symbolColor,
    fieldName: 'PROPERTIES_PANE___BORDER_COLOR',
    fieldKeyword: 'borderColor',
    defaultValue: rectangle.colors.border,
    dependency: allOf(isRectangle, equals('border', true)),
  },
  nameFontSize: {
    fieldName: 'PROPERTIES_PANE___FONT_SIZE',
    fieldTooltip: 'PROPERTIES_PANE___RECTANGLE_FONT_SIZE_TOOLTIP',
    fieldKeyword: 'fontSize',
    fieldType: 'numeric',
    valueType: 'number',
    minValue: 1,
    maxValue: 200,
    step: 1,
    allowNegative: false,
    dependency: isRectangle,
  },
  nameFontColor: {
    ...symbolColor,
    fieldName: 'PROPERTIES_PANE___FONT_COLOR',
    fieldKeyword: 'fontColor',
    defaultValue: '#333333',
    dependency: isRectangle,
  },
  comments: { ...commonProperties.comments, valueType: 'string', changeAction: 'changeCommentsOfDecorativeSymbol' },
});

/** The choices contain the target's word for containers: "Behind databases". */
const layerOf = (target: Wording): PropertyDescriptor => {
  // In lower case because the word stands inside a phrase. Without a text for it, the choices are
  // built with an empty word instead of failing.
  const containers = (findText(target, 'OBJECT___BROWSER_BUCKET') ?? '').toLowerCase();
  // Made outside the record, so it has to name its action itself.
  return {
    fieldName: 'PROPERTIES_PANE___LAYER_OPTION',
    fieldKeyword: 'layer',
    fieldType: 'select',
    changeAction: 'changeDecorativeSymbolUiProperty',
    options: [
      {
        name: getTargetText(target, 'PROPERTIES_PANE___LAYER_OPTION_UNDER_CONTAINERS', { containers }),
        value: 'behind',
      },
      {
        name: getTargetText(target, 'PROPERTIES_PANE___LAYER_OPTION_ABOVE_CONTAINERS', { containers }),
        value: 'front',
      },
    ],
    dependency: isRectangle,
  };
};
