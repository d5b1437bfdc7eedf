/*
 * Makes a view of each diagram in the model and its packages, unless it shows no entity, table or
 * view.
 */
import type { DiagramView } from '../../model/diagramView.ts';
import type { PdObject } from './parseFile.ts';
import { listOf, nameOf, type PdReading, readNotes } from './pdReading.ts';

/** The objects on each diagram. */
export const readDiagrams = (reading: PdReading): readonly DiagramView[] =>
  reading.scopes.flatMap((scope, index) =>
    diagramKinds
      .flatMap((kind) => listOf(scope, `${kind}s`, kind))
      .flatMap((diagram): readonly DiagramView[] => {
        // An object drawn by several symbols is listed once.
        const entities = [...new Set(listShown(reading, diagram).map(reading.getId))];
        // Scope 0 is the model. Diagrams of a package get its name in front, as in "Sales:
        // Buying".
        const name = [...(index > 0 ? [nameOf(scope)] : []), nameOf(diagram) || 'New Diagram View'].join(': ');
        return entities.length > 0 ? [{ id: reading.getId(diagram), name, entities, ...readNotes(diagram) }] : [];
      }),
  );

const diagramKinds = ['ConceptualDiagram', 'LogicalDiagram', 'PhysicalDiagram'];

/** Symbols may be nested, as in an area. */
const listShown = (reading: PdReading, { lists }: PdObject): readonly PdObject[] =>
  [...lists.values()].flat().flatMap((object) => {
    // Lists of a diagram can hold other objects too, and the walk ends at those.
    if (!object.type.endsWith('Symbol')) return [];
    const shown = [...(object.lists.get('Object') ?? [])].flatMap((reference) => reading.resolve(reference) ?? []);
    return [...shown.filter(({ type }) => drawnTypes.has(type)), ...listShown(reading, object)];
  });

/**
 * An area isn't listed itself, but the symbols inside its symbol are.
 */
const drawnTypes: ReadonlySet<string> = new Set(['Entity', 'Table', 'View']);
