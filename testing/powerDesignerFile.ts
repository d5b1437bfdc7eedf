/**
 * Builds the XML of PowerDesigner files from nested strings: objects hold texts and lists, and
 * lists hold finished objects or references. Nothing is escaped on the way, so texts must already
 * be valid inside XML.
 */
type Texts = Readonly<Record<string, string>>;
type Lists = Readonly<Record<string, readonly string[]>>;

/** Creates an object of a PowerDesigner file. By default, its id is also its name. */
export const object = (type: string, id: string, texts: Texts = {}, lists: Lists = {}): string =>
  `<o:${type} Id="${id}">${Object.entries({ Name: id, Code: id.toUpperCase(), ...texts })
    .map(([name, text]) => `<a:${name}>${text}</a:${name}>`)
    .join('')}${writeLists(lists)}</o:${type}>`;

/** Creates references to objects. */
export const refer = (type: string, ...ids: readonly string[]): readonly string[] =>
  ids.map((id) => `<o:${type} Ref="${id}"/>`);

/**
 * An object without lists gets an empty string here, and no collection element.
 */
const writeLists = (lists: Lists): string =>
  Object.entries(lists)
    .map(([name, objects]) => `<c:${name}>${objects.join('\n')}</c:${name}>`)
    .join('\n');

/**
 * The kind goes into the signature alone; the caller has to supply lists that suit it.
 */
export const writeFile = (kind: 'CDM' | 'LDM' | 'PDM', lists: Lists, texts?: Texts): string =>
  `<?xml version="1.0" encoding="UTF-8"?>
<?PowerDesigner Name="shop" signature="${kind}_DATA_MODEL_XML" version="16.0"?>
<Model xmlns:a="attribute" xmlns:c="collection" xmlns:o="object"><o:RootObject Id="root"><c:Children>
${object('Model', 'shop', texts, lists)}
</c:Children></o:RootObject></Model>`;
