/** What diagrams show of their objects. The same in the View menu and on the toolbar. */
export const displayOptions = [
  [
    'toggleForceLayout',
    'toggleShowingRelationshipName',
    'toggleNameAlongTheLine',
    'toggleShowingPropertiesBoxes',
    'setSelectedGraphNodeSize',
  ],
  ['toggleTechnicalNames', 'toggleTreeDetails', 'toggleDetails', 'toggleAllFields', 'toggleDataTypes'],
  ['toggleRequiredFieldsOnly', 'togglePrimaryKeysOnly', 'toggleNonNullableFields', 'sortPrimaryKeysToTop'],
  ['toggleRelationshipNames', 'toggleForeignMaster', 'toggleModelViews', 'toggleDescriptions'],
  ['toggleAnnotations', 'toggleRectangles', 'toggleDragHandles'],
  ['toggleAutoWidth', 'toggleAutoHeight', 'chooseSketchyZoom', 'chooseNestedLayout'],
] as const;
