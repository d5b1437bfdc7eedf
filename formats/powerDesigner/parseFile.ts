import { SaxesParser } from 'saxes';
import { getText } from '../../config/texts/getText.ts';
import { createReadFailure, getPlaceAt } from '../reading/readFailure.ts';

/**
 * An object of a file: a model, an entity, a symbol on a diagram. Each object is written once, below its owner, and
 * other places refer to it by `ref`.
 */
export interface PdObject {
  /** "Entity", "EntityAttribute". */
  readonly type: string;
  readonly id: string;
  readonly ref: string;
  /** "Name", "Code". "Column.Mandatory" becomes "Mandatory". */
  readonly texts: ReadonlyMap<string, string>;
  /** "Attributes", also for "Identifier.Attributes". */
  readonly lists: ReadonlyMap<string, readonly PdObject[]>;
  /** Properties that people have added in their models. Older files have them in the text "ExtendedAttributesText". */
  readonly extended: readonly { readonly name: string; readonly value: string }[];
}

export interface PdFile {
  /** The kind of model by its own declaration: "CDM_DATA_MODEL_XML". */
  readonly signature: string;
  readonly model: PdObject;
  /** All objects, by their `id`. */
  readonly objects: ReadonlyMap<string, PdObject>;
}

interface GrowingObject extends PdObject {
  readonly texts: Map<string, string>;
  readonly lists: Map<string, PdObject[]>;
  readonly extended: { name: string; value: string }[];
}

/** Nothing for a text in another format. If the file is incomplete, this fails with the place. */
export const parseFile = (text: string): PdFile | undefined => {
  const parser = new SaxesParser({ position: true, xmlns: false });
  const objects = new Map<string, PdObject>();
  const open: GrowingObject[] = [];
  const listNames: string[] = [];
  let signature = '';
  let model: PdObject | undefined;
  let content = '';

  parser.on('error', ({ message }) => {
    if (harmless.test(message)) return;
    const advice = getText('MODAL_WINDOW___ERROR_REVERSE_ENGINEERING_FROM_POWER_DESIGNER_CONTENT');
    // The parser reads all following text as a name, and reports an error at the next semicolon or never.
    const stray = text.slice(0, parser.position).search(/&(?!#?\w+;)/);
    const fault = stray < 0 ? message.replace(/^\d+:\d+: |\.$/g, '') : 'a "&" that is not written as "&amp;"';
    const place = stray < 0 ? { line: parser.line, column: parser.column } : getPlaceAt(text, stray);
    throw createReadFailure(`${advice} (${fault}).`, { place });
  });
  parser.on('processinginstruction', ({ target, body }) => {
    if (target === 'PowerDesigner') signature = /\ssignature="([^"]*)"/.exec(` ${body}`)?.[1] ?? '';
  });
  parser.on('opentag', ({ name, attributes }) => {
    content = '';
    const [prefix = '', local = ''] = name.split(':');
    const owner = open.at(-1);
    if (prefix === 'c') listNames.push(withoutOwner(local));
    if (name === 'ExtendedAttribute') owner?.extended.push({ name: attributes['Name'] ?? '', value: '' });
    if (prefix !== 'o') return;

    const { Id: id = '', Ref: ref = '' } = attributes;
    const object = { type: local, id, ref, texts: new Map(), lists: new Map(), extended: [] };
    if (id) objects.set(id, object);
    if (local === 'Model' && id) model ??= object;
    const listName = listNames.at(-1) ?? '';
    const list = owner?.lists.get(listName);
    if (list) list.push(object);
    else owner?.lists.set(listName, [object]);
    open.push(object);
  });
  parser.on('text', (part) => {
    content += part;
  });
  parser.on('cdata', (part) => {
    content += part;
  });
  parser.on('closetag', ({ name }) => {
    const [prefix = '', local = ''] = name.split(':');
    const owner = open.at(-1);
    if (prefix === 'c') listNames.pop();
    if (prefix === 'o') open.pop();
    if (prefix === 'a' && !ofTheToolItself.has(local)) owner?.texts.set(withoutOwner(local), content);
    const added = owner?.extended.at(-1);
    if (name === 'ExtendedAttribute' && added) added.value = content;
    content = '';
  });
  try {
    parser.write(text).close();
  } catch (error) {
    if (signature) throw error;
  }
  return model && { signature, model, objects };
};

/** The tool keeps control characters that were pasted into a text, and editors add empty lines at the start. */
const harmless = /(?:disallowed character|malformed character entity|at the start of the document)\.$/;

/** Settings of the tool's window take more space than the model itself. */
const ofTheToolItself = new Set([
  'DisplayPreferences',
  'FontList',
  'History',
  'ModelOptionsText',
  'PackageOptionsText',
]);

const withoutOwner = (name: string): string => name.slice(name.lastIndexOf('.') + 1);
