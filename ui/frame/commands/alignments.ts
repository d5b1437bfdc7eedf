/**
 * The ways to align boxes, which are the same in the Actions menu, in the menu of several objects and on the toolbar.
 */
export const alignments = [
  ['alignLeft', 'alignCenter', 'alignRight'],
  ['alignTop', 'alignMiddle', 'alignBottom'],
] as const;
