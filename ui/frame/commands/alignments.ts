/** The same in the Actions menu, in that of several objects and on the toolbar. */
export const alignments = [
  ['alignLeft', 'alignCenter', 'alignRight'],
  ['alignTop', 'alignMiddle', 'alignBottom'],
] as const;
