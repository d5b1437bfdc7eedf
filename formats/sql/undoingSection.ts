/** Some tools keep both ways in one file. The lines stay, for messages. */
export const withoutUndoingSection = (script: string): string =>
  script.replace(undoingSection, (section) => section.replaceAll(/[^\n]/g, ' '));

const tool = String.raw`(?:\+goose[ \t]+|\+migrate[ \t]+|migrate:|//[ \t]*@)`;
/** A line that says "Down", with or without a tool's name. Behind that, options may follow. */
const mark = (word: string) =>
  String.raw`^(?:--|#)[ \t-]*(?:${tool}${word}\b|!?${word}s?(?:[ \t]+migration)?[ \t]*\r?$)`;
/** Up to the next way up, or to the end. Marks behind `#` are no comments everywhere. */
const undoingSection = new RegExp(
  String.raw`${mark('(?:down|undo)')}[^]*?(?=${mark('up')}|$(?![^]))|^#[ \t-]*!ups[ \t]*$`,
  'gim',
);
