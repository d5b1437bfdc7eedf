/**
 * Removes the part that undoes the script, since some tools keep both in one file. The lines stay empty, so that
 * messages have the right line numbers.
 */
export const withoutUndoingSection = (script: string): string =>
  script.replace(undoingSection, (section) => section.replaceAll(/[^\n]/g, ' '));

const tool = String.raw`(?:\+goose[ \t]+|\+migrate[ \t]+|migrate:|//[ \t]*@)`;
/** A line that says "Down", with or without a tool's name, and maybe with options. */
const mark = (word: string) =>
  String.raw`^(?:--|#)[ \t-]*(?:${tool}${word}\b|!?${word}s?(?:[ \t]+migration)?[ \t]*\r?$)`;
/** Up to the next mark for "up", or to the end. Marks behind `#` aren't comments in all databases. */
const undoingSection = new RegExp(
  String.raw`${mark('(?:down|undo)')}[^]*?(?=${mark('up')}|$(?![^]))|^#[ \t-]*!ups[ \t]*$`,
  'gim',
);
