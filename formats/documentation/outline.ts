/** A document before it has a format. Its texts are as the model has them: only a printer escapes them. */
export interface Outline {
  readonly title: string;
  readonly subtitle: string;
  /** An image as a data address. */
  readonly logo: string;
  /** Who made it, and when. */
  readonly facts: readonly PropertyRow[];
  /** Stands before the first chapter. */
  readonly preface: readonly Block[];
  readonly chapters: readonly Section[];
  readonly words: Readonly<Record<'contents' | 'close' | 'openInNewTab', string>>;
}

export interface Section {
  /** Of the item that it is about. Links name that. */
  readonly id?: string;
  /** Chapters, groups and objects stand in the contents. On paper, a chapter begins a page. */
  readonly rank: 'chapter' | 'group' | 'object' | 'part';
  /** Says what kind of thing the title names: "Table". */
  readonly label?: string;
  /** The name of the object whose part it is. */
  readonly owner?: string;
  readonly title: string;
  readonly blocks?: readonly Block[];
  readonly sections?: readonly Section[];
}

export type Block = PrintableBlock | ShelvedBlocks;

/** Stands for blocks that wait on the shelf: see `shelf.ts`. */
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
  /** A tree may go on over several pages; a diagram is seen at once. */
  readonly shape: 'diagram' | 'tree' | 'sketch';
  readonly title: string;
  readonly svg: string;
}

export interface Table {
  readonly kind: 'table';
  /** The tables of fields all have the same columns, and set them alike. */
  readonly isOfFields?: boolean;
  readonly columns: readonly string[];
  readonly rows: readonly TableRow[];
}

export interface TableRow {
  readonly cells: readonly Value[];
  /** How far it is nested in the rows above. */
  readonly depth?: number | undefined;
  /** What no column is there for. */
  readonly details?: readonly PropertyRow[];
}

export interface PropertyRow {
  readonly name: string;
  readonly value: Value;
  readonly depth?: number;
}

export const tick = '✓';

/** A link to what the document doesn't hold is printed as its text. */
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
  /** How many of the sections around it stand in the contents. */
  readonly depthInContents: number;
  /** No other section has it, and it needs no escaping. */
  readonly anchor: string;
}

export interface Numbering {
  readonly sections: readonly NumberedSection[];
  readonly contents: readonly NumberedSection[];
  /** By the ids of items. */
  readonly anchors: ReadonlyMap<string, string>;
}

/** The one list that contents, headings and links read, so that they can't disagree. */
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
