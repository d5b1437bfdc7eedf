/** The overview of the application. The lines of a slide are its points; what stands before a colon is their name. */
export const overviewTexts = {
  OVERVIEW___BACK: 'Back',
  OVERVIEW___NEXT: 'Next',
  OVERVIEW___SHOW_AT_START: 'Show at start',

  OVERVIEW___MODELS_TITLE: 'Models',
  OVERVIEW___MODELS_LEAD: 'A model describes a database, a message or an API. It is one file, which is yours to keep.',
  OVERVIEW___MODELS_POINTS: `Targets: Each model is for one technology. Plugins bring more of them.
Containers, entities, fields: Fields nest as deep as your data does.
Nothing is lost: Changes can be undone, and unsaved work is backed up.`,

  OVERVIEW___WINDOW_TITLE: 'The window',
  OVERVIEW___WINDOW_LEAD: 'What you select is marked in all three panes. F6 moves from one to the next.',
  OVERVIEW___WINDOW_POINTS: `Object browser: The whole model as a tree. Ctrl+F finds anything in it.
Diagram: Drag the dot beside a primary key to a foreign key to relate them. With Ctrl, begin at the foreign key. An entity has a tab of its own, with its tree and its script.
Properties: All that the target knows about the selected object.`,

  OVERVIEW___READING_TITLE: 'Start from what you have',
  OVERVIEW___READING_LEAD: 'Tools > Reverse-Engineer makes a model of what exists, or merges it into the open one.',
  OVERVIEW___READING_POINTS: `Scripts: The DDL of the common SQL databases.
Files: JSON and YAML documents, JSON Schema, XSD.
Live databases: Their indexes, and the structure that a sample of their documents shows.`,

  OVERVIEW___REUSE_TITLE: 'Say it once',
  OVERVIEW___REUSE_LEAD: 'A field that refers to a definition follows it. Where-Used shows what a change affects.',
  OVERVIEW___REUSE_POINTS: `Definitions: Of one entity, of the model, or in another file.
Vodaravo models: Free of any technology. Derive a model for each target, and keep them up to date.
Naming conventions: Technical names follow business names by your rules.`,

  OVERVIEW___WRITING_TITLE: 'Hand it on',
  OVERVIEW___WRITING_LEAD: 'Tools > Forward-Engineer writes what builds your database, or applies it to an instance.',
  OVERVIEW___WRITING_POINTS: `Scripts and schemas: With sample data that fits them.
Documentation: File > Generate Documentation writes HTML, PDF or Markdown.
Command line: The same, without a window. The command "help" tells how.`,
} as const;
