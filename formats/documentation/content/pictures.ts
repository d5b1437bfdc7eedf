import { memoize } from '../../../common/memoize.ts';
import type { DrawingRequest } from '../../../diagrams/drawing.ts';
import { enlarge } from '../../../diagrams/geometry/rectangles.ts';
import { noContainer } from '../../../diagrams/layout/containers.ts';
import { drawContent } from '../../../diagrams/paint/drawErd.ts';
import { drawSvg } from '../../../diagrams/paint/drawSvg.ts';
import { themes } from '../../../diagrams/paint/theme.ts';
import { writeSvg } from '../../../diagrams/paint/writeSvg.ts';
import { getDiagramContent, type DiagramSource } from '../../../diagrams/scene/diagramContent.ts';
import { createMeasure } from '../../../diagrams/scene/findSizes.ts';
import type { Branch } from '../../../diagrams/tree/branches.ts';
import { drawTreeInStrips, drawTreeSvg } from '../../../diagrams/tree/drawTree.ts';
import { getTreeColor } from '../../../diagrams/tree/treeSource.ts';
import type { TreeItem } from '../../../model/field.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { emptyLayout, type ErdBox } from '../../../model/layout.ts';
import { omit } from '../../../model/objects.ts';
import { getFieldPaths, type RelationshipRecord } from '../../../model/relationship.ts';
import { getItemByPath } from '../../../modelling/navigation.ts';
import type { Picture } from '../outline.ts';
import type { Scope } from './scope.ts';

export const applicationLogo = `data:image/svg+xml;base64,${btoa(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 32 32" width="48" height="48"><rect width="32" height="32" rx="7" fill="#006a64"/><g transform="translate(3.75 4)" fill="none" stroke="#fff" stroke-width="2" stroke-linecap="round"><circle cx="8" cy="12" r="6"/><path d="M14 12h8.5M14 12l8.5-6M14 12l8.5 6"/></g></svg>',
)}`;

export const drawDiagram = (scope: Scope, wanted: Partial<DrawingRequest>, title: string): readonly Picture[] => {
  const isOnPaper = scope.format === 'pdf';
  const request = { ...scope.drawing, ...wanted, ...(isOnPaper && { paper }) };
  const whole = drawSvg(request);
  const isTooLarge = isOnPaper && whole.length > mostOnPaper;
  const svg = isTooLarge ? drawSvg({ ...request, detailZoom: zoomWithNames }) : whole;
  return svg ? [{ kind: 'picture', shape: 'diagram', title, svg }] : [];
};

/** The room for a diagram on a page, in pixels. */
const paper = { width: 660, height: 660 };

/** In characters. On paper nobody could read the fields of such a diagram, and printing them takes gigabytes. */
const mostOnPaper = 4_000_000;

/** Of its boxes, a diagram shows only the names then. */
const zoomWithNames = 0.2;

/** The model's diagram with one container alone. */
export const drawContainer = (scope: Scope, containerId: Id, title: string): readonly Picture[] => {
  const all = [noContainer, ...(scope.model.buckets ?? []).map(({ id }) => id)];
  const hiddenContainers = all.filter((id) => id !== containerId);
  return drawDiagram(scope, { hiddenContainers }, title);
};

interface TreePicture {
  readonly path: IdPath;
  readonly title: string;
  readonly levels?: number;
}

export const drawTreeOf = (scope: Scope, { title, ...tree }: TreePicture): readonly Picture[] => {
  const draw = scope.format === 'md' ? drawTreeSvg : drawTreeInStrips;
  const svg = draw({ ...scope.source, ...tree, reword: (branch, name) => reword(scope, branch, name) });
  return svg ? [{ kind: 'picture', shape: 'tree', title, svg }] : [];
};

/** An overview of all definitions: each has its own tree below. */
export const drawDefinitions = (scope: Scope): readonly Picture[] => {
  const { id, definitions } = scope.model;
  if (!scope.options.entityDiagrams || !definitions?.properties?.length) return [];
  return drawTreeOf(scope, {
    path: [id, definitions.id],
    title: scope.say('CENTRAL_PANE___TAB_MODEL_DEFINITIONS'),
    levels: 1,
  });
};

/** Marks items that may repeat in the tree itself, since a document has no properties pane. */
const reword = ({ model }: Scope, { item, ownPath, place }: Branch, name: string): string => {
  const array = item.arrayItem ? getItemByPath(model, ownPath.slice(0, -1)) : undefined;
  const items = array?.additionalItems === true ? (array.properties ?? []).filter((each) => each.arrayItem) : [];
  return items.at(-1)?.id === item.id ? name.replace(`[${place}]`, items.length === 1 ? '$&*' : '$&+') : name;
};

const lineLength = 140;
const sketchMargin = 16;

/** Created once for the sketches of all relationships. */
const getContentWithoutLayout = memoize((source: DiagramSource) =>
  getDiagramContent({ ...source, layout: emptyLayout }),
);

/**
 * Draws the two entities side by side, with only the joined fields, unless one of them was left out. An edge with a box
 * is placed between them.
 */
export const drawRelationship = (
  { source, model, drawing, nameOf }: Scope,
  line: RelationshipRecord,
): readonly Picture[] => {
  const ids = [...new Set([line.parentCollection, line.childCollection])];
  const entities = ids.flatMap((id = '') => indexById(model.collections).get(id) ?? []);
  if (entities.length < ids.length || entities.some(({ id }) => drawing.hiddenObjects?.has(id))) return [];

  const joined = new Set([line.parentField, line.childField].flatMap(getFieldPaths).flat());
  const onlyJoined = <Item extends TreeItem>(item: Item): Item => ({
    ...item,
    ...(item.properties && { properties: item.properties.filter(({ id }) => joined.has(id)).map(onlyJoined) }),
  });
  const edge = indexById(model.graphConnections).get(line.id);
  const part = {
    collections: entities.map(onlyJoined),
    graphConnections: edge ? [{ ...edge, name: nameOf(line), properties: [] }] : [],
    // The bends of a line only suit the model's diagram.
    relationships: [omit(line, ['quorvelanStyles'])],
  };
  const content = { ...getContentWithoutLayout(source), model: part };
  const measure = createMeasure(content, 'none');
  let x = 0;
  const boxes = [...entities.slice(0, 1), ...part.graphConnections, ...entities.slice(1)].map(({ id }): ErdBox => {
    const box = { id, x, y: 0, width: 0, height: 0, ...measure(id), color: { hex: getTreeColor(source, [id]) } };
    x += box.width + (edge ? lineLength / 2 : lineLength);
    return box;
  });
  const { area, paint } = drawContent({ ...content, boxes });
  const svg = area && writeSvg({ area: enlarge(area, sketchMargin), paint }, { theme: themes.light });
  return svg ? [{ kind: 'picture', shape: 'sketch', title: nameOf(line), svg }] : [];
};
