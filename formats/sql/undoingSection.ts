/** Some tools keep both ways in one file. The lines stay, for messages. */
export const withoutUndoingSection = (script: string): string =>
  script.replace(undoingSection, (section) => section.replaceAll(/[^\n]/g, ' '));

const undoingSection =
  /^--[ \t]*(?:\+goose[ \t]+|\+migrate[ \t]+|migrate:|\/\/[ \t]*@)(?:down|undo)\b[^]*?(?=^--[ \t]*(?:\+goose[ \t]+|\+migrate[ \t]+|migrate:)up\b|$(?![^]))/gim;
