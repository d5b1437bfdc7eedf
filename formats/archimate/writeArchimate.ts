import {
  type ArchimateModel,
  type ArchimateRelationship,
  type ArchimateView,
  nodeSize,
  type Named,
} from './describeModel.ts';
import { element, writeXml, type XmlElement } from './xml.ts';

/**
 * Writes a file of the modelling tool for ArchiMate: everything is in folders, and a box contains the lines that begin
 * at it.
 */
export const writeArchimate = (model: ArchimateModel): string => {
  const { id, name, documentation, folders, elements, relationships, views } = model;
  const application = [
    ...folders.map((folder) =>
      element('folder', { name: folder.name, id: `folder-${folder.id}` }, folder.elements.map(writeDataObject)),
    ),
    ...elements.map(writeDataObject),
  ];
  const sections: readonly (readonly [type: string, label: string, content?: readonly XmlElement[]])[] = [
    ['strategy', 'Strategy'],
    ['business', 'Business'],
    ['application', 'Application', application],
    ['technology', 'Technology & Physical'],
    ['motivation', 'Motivation'],
    ['implementation_migration', 'Implementation & Migration'],
    ['other', 'Other'],
    ['relations', 'Relations', relationships.map(writeRelationship)],
    ['diagrams', 'Views', views.map(writeView)],
  ];

  return writeXml(
    element(
      'archimate:model',
      {
        'xmlns:xsi': 'http://www.w3.org/2001/XMLSchema-instance',
        'xmlns:archimate': 'http://www.archimatetool.com/archimate',
        name,
        id,
        version: '5.0.0',
      },
      [
        ...sections.map(([type, label, content]) =>
          element('folder', { name: label, id: `folder-${type}`, type }, content),
        ),
        ...(documentation ? [element('purpose', {}, documentation)] : []),
      ],
    ),
  );
};

const writeDataObject = ({ id, name, documentation }: Named): XmlElement =>
  element('element', { 'xsi:type': 'archimate:DataObject', name, id }, writeDocumentation(documentation));

const writeRelationship = (relationship: ArchimateRelationship): XmlElement => {
  const { id, name, documentation, source, target, isSpecialization, isDirected } = relationship;
  const type = isSpecialization ? 'archimate:SpecializationRelationship' : 'archimate:AssociationRelationship';
  // Only associations have a direction.
  const directed = isSpecialization ? undefined : isDirected;
  return element(
    'element',
    { 'xsi:type': type, name: name || undefined, id, source, target, directed },
    writeDocumentation(documentation),
  );
};

const writeDocumentation = (text: string): readonly XmlElement[] => (text ? [element('documentation', {}, text)] : []);

const writeView = ({ id, name, documentation, nodes, connections }: ArchimateView): XmlElement => {
  const outgoing = Map.groupBy(connections, ({ source }) => source);
  const incoming = Map.groupBy(connections, ({ target }) => target);
  const children = nodes.map((node) =>
    element(
      'child',
      {
        'xsi:type': 'archimate:DiagramObject',
        id: node.id,
        targetConnections: incoming
          .get(node.id)
          ?.map((each) => each.id)
          .join(' '),
        archimateElement: node.element,
      },
      [
        element('bounds', { x: node.x, y: node.y, ...nodeSize }),
        ...(outgoing.get(node.id) ?? []).map(({ relationship, ...ends }) =>
          element('sourceConnection', {
            'xsi:type': 'archimate:Connection',
            ...ends,
            archimateRelationship: relationship,
          }),
        ),
      ],
    ),
  );
  return element('element', { 'xsi:type': 'archimate:ArchimateDiagramModel', name, id }, [
    ...children,
    ...writeDocumentation(documentation),
  ]);
};
