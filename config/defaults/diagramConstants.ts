/** The choices of every colour picker for boxes, fields, lines, containers and the canvas, in their order. */
const standardPalette: readonly string[] = [
  '#81D4FA', '#A5D6A7', '#EF9A9A', '#FFB74D', '#FFEE58', '#CE93D8', '#BDBDBD', '#2196F3',
  '#4CAF50', '#EF5350', '#FB8C00', '#FFD600', '#9C27B0', '#616161', '#1565C0', '#2E7D32',
  '#D32F2F', '#E65100', '#E3BE00', '#4A148C', '#000000', '#0D47A1', '#1B5E20', '#B71C1C',
];

const darkContainerPalette: readonly string[] = [
  '#BBBBBB', '#777777', '#3F51B5', '#2196F3', '#03A9F5', '#008A00', '#A4C400', '#00BCD5',
  '#FEC107', '#FF9801', '#FE5722', '#A73939', '#795549', '#607D8B', '#D80073', '#9C28B1',
];

/** Sizes and colours of diagrams, the same for all built-in targets. Lengths are in pixels at zoom 1. */
export const erdConfig = {
  width: 144_000,
  height: 144_000,
  /**
   * Boxes stay 0.8 of it away from the left and upper edges of the canvas. Containers extend as far beyond their boxes.
   */
  padding: 80,
  relationshipNamePadding: 7,
  relationshipNameFontSize: 12,

  collMinWidth: 150,
  collMinHeight: 30,
  colMaxAutoHeight: 1000,
  defaultCollectionWidth: 240,
  defaultCollectionHeight: 100,

  relationship: { padding: 50 },
  relationshipColors: {
    colorPickerOptions: standardPalette,
    relationshipColorHex: '#79c4ff',
    relationshipColor: 'rgba(121, 196, 255, 1)',
    nestedCollectionRelationshipColorHex: '#333333',
    nestedCollectionRelationshipColor: 'rgba(51, 51, 51, 1)',
    inActiveRelationshipColor: 'rgba(33, 150, 243, 0)',
    activeRelationshipColor: 'rgba(33, 150, 243, 0.8)',
    inActiveGraphConnectionColor: 'rgba(0, 0, 0, 0)',
    activeGraphConnectionColor: 'rgba(0, 0, 0, 0.3)',
    defaultCardinalityColor: 'rgba(255, 87, 34, 1)',
    parentCardinalityColor: 'rgba(121, 196, 255, 1)',
  },

  collectionBoxColors: {
    colorPickerOptions: standardPalette,
    default: {
      collection: '#2196F3',
      view: '#2196F3',
      graphConnection: '#333333',
      dark: { collection: '#607D8B', view: '#607D8B', graphConnection: '#333333' },
    },
  },
  modelBoxColors: { colorPickerOptions: standardPalette, default: { light: '#F9F9F9', dark: '#2b2b2b' } },
  fieldColors: { colorPickerOptions: standardPalette, defaultColor: '#555555' },
  graphDefaultData: { color: '#2196F3', size: 100, sizes: [80, 100, 120, 140, 180] },

  container: {
    width: 300,
    height: 150,
    margin: 50,
    color: { r: 33, g: 150, b: 243, a: 1 },
    colors: standardPalette,
    dark: { color: { r: 255, g: 255, b: 255, a: 1 }, colors: darkContainerPalette },
  },

  decorativeSymbol: {
    colors: { border: '#777777', background: '#D9D9D9', hover: '#BBBBBB', select: '#9D9C9C' },
    size: { width: 300, height: 150 },
    rectangle: { colors: { border: '#000000', background: '#A5D6A7' }, fontSize: 12, layer: 'front' },
  },
};

export type ErdConfig = typeof erdConfig;
