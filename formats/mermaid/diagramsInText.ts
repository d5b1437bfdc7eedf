import { detectEr, type ErAttribute, type ErEntity, type ErModel } from '@mermaid-js/diagram-er/language';
import { createNameChecker } from '../../modelling/names/uniqueNames.ts';

/**
 * The ER diagrams of a file. In Markdown they stand among words and other diagrams: those become blanks, so that a
 * fault is told at its place in the file.
 */
export const findDiagrams = (text: string): readonly string[] => {
  const fenced = [...text.matchAll(fence)].flatMap(({ indices }) => (indices?.[2] ? [indices[2]] : []));
  const diagrams = fenced.map(
    ([start, end]) => toBlanks(text.slice(0, start)) + text.slice(start, end) + toBlanks(text.slice(end)),
  );
  return (diagrams.length > 0 ? diagrams : [text]).filter((each) => detectEr(each));
};

/** "```mermaid", and what other tools than the usual ones have for it: "~~~ mermaid", "```{mermaid}", "::: mermaid". */
const fence = /^[^\S\n]*(`{3,}|~{3,}|:{3,})[^\S\n]*\{?mermaid\b.*\n([\s\S]*?)^[^\S\n]*\1/dgim;

const toBlanks = (text: string): string => text.replaceAll(/[^\n]/g, ' ');

export type Diagram = Pick<ErModel, 'entities' | 'relationships' | 'subgraphs'>;

/** What several diagrams of one document show under the same label is one entity. Each may tell of other attributes. */
export const joinDiagrams = (diagrams: readonly Diagram[]): Diagram => {
  const [only, ...others] = diagrams;
  if (only && others.length === 0) return only;

  const nameApart = createNameChecker({ fieldKeyword: 'name', siblings: [] });
  const entities = new Map<string, ErEntity>();
  const relationships = new Map<string, ErModel['relationships'][number]>();
  const subgraphs = new Map<string, ErModel['subgraphs'][number]>();
  for (const diagram of diagrams) {
    const names = new Map<string, string>();
    for (const entity of diagram.entities) {
      const label = entity.alias || entity.name;
      const known = entities.get(label) ?? { ...entity, name: nameApart(entity.name), attributes: [] };
      names.set(entity.name, known.name);
      entities.set(label, { ...known, attributes: joinAttributes(known.attributes, entity.attributes) });
    }
    const rename = (name: string): string => names.get(name) ?? name;
    for (const relationship of diagram.relationships) {
      const [from, to] = [relationship.from, relationship.to].map((end) => ({ ...end, name: rename(end.name) }));
      if (from && to)
        relationships.set([from.name, to.name, relationship.label].join('\n'), { ...relationship, from, to });
    }
    for (const group of diagram.subgraphs) {
      const members = [...(subgraphs.get(group.title)?.members ?? []), ...group.members.map(rename)];
      subgraphs.set(group.title, { ...group, members });
    }
  }
  return {
    entities: [...entities.values()],
    relationships: [...relationships.values()],
    subgraphs: [...subgraphs.values()],
  };
};

const joinAttributes = (known: readonly ErAttribute[], more: readonly ErAttribute[]): ErAttribute[] => {
  const names = new Set(known.map(({ name }) => name));
  return [...known, ...more.filter(({ name }) => !names.has(name))];
};
