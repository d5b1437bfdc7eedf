/*
 * Writes the described model as one XML document in which elements, relationships, folders and
 * views are separate lists that refer to each other by identifier. Elements are therefore written
 * flat, those in folders first, and the folders follow as organizations that only point to them.
 * Names and documentation are child elements with a language, and a missing name becomes a space
 * except for relationships.
 */
import { type ArchimateModel, type ArchimateView, nodeSize, type Named } from './describeModel.ts';
import { element, writeXml, type XmlElement } from './xml.ts';

const language = { 'xml:lang': 'en' };
/**
 * The schema location below pairs this namespace with the address of its schema, so it must be the
 * same text as in `xmlns`.
 */
const namespace = 'http://www.opengroup.org/xsd/archimate/3.0/';

/** The exchange format that all tools for ArchiMate share. Its schema allows no empty list. */
export const writeOpenExchange = (model: ArchimateModel): string => {
  const { id, folders, elements, relationships, views } = model;
  // Returns an array with one element or none, so that the caller can spread it and an empty list
  // leaves no tag behind.
  const list = (name: string, content: readonly XmlElement[]) =>
    content.length > 0 ? [element(name, {}, content)] : [];

  return writeXml(
    element(
      'model',
      {
        xmlns: namespace,
        'xmlns:xsi': 'http://www.w3.org/2001/XMLSchema-instance',
        'xsi:schemaLocation': `${namespace} http://www.opengroup.org/xsd/archimate/3.1/archimate3_Diagram.xsd`,
        identifier: id,
      },
      [
        ...writeNamed(model),
        ...list(
          'elements',
          [...folders.flatMap((folder) => folder.elements), ...elements].map((each) =>
            element('element', { identifier: each.id, 'xsi:type': 'DataObject' }, writeNamed(each)),
          ),
        ),
        ...list(
          'relationships',
          relationships.map(({ source, target, isSpecialization, isDirected, ...named }) =>
            element(
              'relationship',
              {
                identifier: named.id,
                source,
                target,
                'xsi:type': isSpecialization ? 'Specialization' : 'Association',
                // In this format, specializations have no direction.
                isDirected: isSpecialization ? undefined : isDirected,
              },
              writeTexts(named),
            ),
          ),
        ),
        ...list(
          'organizations',
          folders.map((folder) =>
            element('item', {}, [
              element('label', language, folder.name || ' '),
              ...folder.elements.map((each) => element('item', { identifierRef: each.id })),
            ]),
          ),
        ),
        ...(views.length > 0 ? [element('views', {}, [element('diagrams', {}, views.map(writeView))])] : []),
      ],
    ),
  );
};

/** Only relationships may be without a name. */
const writeNamed = (named: Named): readonly XmlElement[] => writeTexts({ ...named, name: named.name || ' ' });

/**
 * Empty texts leave no element. Relationships call this directly, while the others go through
 * `writeNamed`, which fills in the name first.
 */
const writeTexts = ({ name, documentation }: Named): readonly XmlElement[] => [
  ...(name ? [element('name', language, name)] : []),
  ...(documentation ? [element('documentation', language, documentation)] : []),
];

/**
 * Nodes are written before the connections, whose source and target are the identifiers of these
 * nodes. The element and the relationship behind them are referred to separately.
 */
const writeView = ({ nodes, connections, ...named }: ArchimateView): XmlElement =>
  element('view', { identifier: named.id, 'xsi:type': 'Diagram' }, [
    ...writeNamed(named),
    ...nodes.map(({ id, x, y, element: elementRef }) =>
      element('node', {
        identifier: id,
        elementRef,
        'xsi:type': 'Element',
        x,
        y,
        w: nodeSize.width,
        h: nodeSize.height,
      }),
    ),
    ...connections.map(({ id, relationship, source, target }) =>
      element('connection', {
        identifier: id,
        relationshipRef: relationship,
        'xsi:type': 'Relationship',
        source,
        target,
      }),
    ),
  ]);
