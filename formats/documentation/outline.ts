/** The content of a document, independent of its format. Texts are as in the model: only a printer escapes them. */
export interface Outline {
  readonly title: string;
  readonly subtitle: string;
  /** An image as a data address. */
  readonly logo: string;
  /** The author and the date. */
  readonly facts: readonly PropertyRow[];
  /** The content before the first chapter. */
  readonly preface: readonly Block[];
  readonly chapters: readonly Section[];
  readonly words: Readonly<Record<'contents' | 'close' | 'openInNewTab', string>>;
}

export interface Section {
  /** The id of the item that the section describes, for links. */
  readonly id?: string;
  /** Chapters, groups and objects are listed in the contents. On paper, a chapter begins on a new page. */
  readonly rank: 'chapter' | 'group' | 'object' | 'part';
  /** The kind of object in the title: "Table". */
  readonly label?: string;
  /** The name of the object that the section is a part of. */
  readonly owner?: string;
  readonly title: string;
  readonly blocks?: readonly Block[];
  readonly sections?: readonly Section[];
}

export type Block = PrintableBlock | ShelvedBlocks;

/** Stands for blocks on the shelf: see `shelf.ts`. */
export interface ShelvedBlocks {
  readonly kind: 'shelved';
  readonly page: number;
  readonly line: number;
}

export type PrintableBlock =
  | { readonly kind: 'caption'; readonly text: string }
  | { readonly kind: 'prose'; readonly markdown: string }
  | { readonly kind: 'listing'; readonly language: string; readonly text: string }
  | Picture
  | Table
  | { readonly kind: 'properties'; readonly columns: readonly [string, string]; readonly rows: readonly PropertyRow[] };

export interface Picture {
  readonly kind: 'picture';
  /** A tree may continue on several pages, but a diagram is shown as a whole. */
  readonly shape: 'diagram' | 'tree' | 'sketch';
  readonly title: string;
  /** A long tree consists of several files, one below the other. */
  readonly svg: string;
}

export interface Table {
  readonly kind: 'table';
  /** Whether it is a table of fields, which all have the same columns and widths. */
  readonly isOfFields?: boolean;
  readonly columns: readonly string[];
  readonly rows: readonly TableRow[];
}

export interface TableRow {
  readonly cells: readonly Value[];
  /** The level of nesting below the rows above. */
  readonly depth?: number | undefined;
  /** Properties without a column. */
  readonly details?: readonly PropertyRow[];
}

export interface PropertyRow {
  readonly name: string;
  readonly value: Value;
  readonly depth?: number;
}

export const tick = '✓';

/** A link to something outside of the document is printed as text. */
export type Value =
  | string
  | { readonly text: string; readonly linkTo: string }
  | { readonly markdown: string }
  | { readonly code: string };

export interface NumberedSection extends Section {
  /** "3." for a chapter, "3.2.1" below it. */
  readonly number: string;
  /** 1 for a chapter. */
  readonly level: number;
  /** How many of the sections around it are listed in the contents. */
  readonly depthInContents: number;
  /** A unique name that needs no escaping. */
  readonly anchor: string;
}

export interface Numbering {
  readonly sections: readonly NumberedSection[];
  readonly contents: readonly NumberedSection[];
  /** Anchors by the ids of items. */
  readonly anchors: ReadonlyMap<string, string>;
}

/** Numbers the sections. Contents, headings and links all use this list, so that they always match. */
export const numberSections = (chapters: readonly Section[]): Numbering => {
  const sections: NumberedSection[] = [];
  const anchors = new Map<string, string>();
  const add = (section: Section, numbers: readonly number[], depthInContents: number): void => {
    const { id = '' } = section;
    const isFirst = id !== '' && !anchors.has(id);
    const anchor = isFirst && /^[\w-]{1,100}$/.test(id) ? id : `section.${numbers.join('.')}`;
    if (isFirst) anchors.set(id, anchor);
    const level = numbers.length;
    sections.push({
      ...section,
      anchor,
      level,
      depthInContents,
      number: `${numbers.join('.')}${level === 1 ? '.' : ''}`,
    });
    const depthInside = depthInContents + Number(section.rank !== 'part');
    section.sections?.forEach((inner, index) => add(inner, [...numbers, index + 1], depthInside));
  };
  chapters.forEach((chapter, index) => add(chapter, [index + 1], 0));
  return { sections, anchors, contents: sections.filter(({ rank }) => rank !== 'part') };
};
