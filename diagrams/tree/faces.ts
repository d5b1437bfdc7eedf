/*
 * Works out what a tree node displays and how large it must be, before any layout or painting. A
 * reader is created once for a model and a root branch, then called with each branch to get its
 * face. The root and the constructs of a schema take short ways out, while a field has its texts
 * read and then measured. The font ruler and nodeMeasures are shared with hit testing and
 * painting, so a node's size agrees with what is later drawn in it.
 */
import type { TargetConfigs } from '../../config/target.ts';
import { findText, getTargetText } from '../../config/texts/getText.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Size } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { ownValue } from '../../model/objects.ts';
import { getDependencyContext } from '../../modelling/dependencyContext.ts';
import { isMultipleStructureField, isSubschema, typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getObjectName, type NameKind } from '../../modelling/labels/objectName.ts';
import { getItemByPath } from '../../modelling/navigation.ts';
import { findNamedDefinition } from '../../modelling/polyglot/asOwnItem.ts';
import { fontRuler as ruler } from '../scene/fonts.ts';
import { createFieldReader } from '../scene/modelReader.ts';
import { groupByEntity } from '../scene/relationshipsByEntity.ts';
import { findTypingReference, type Branch } from './branches.ts';
import { getDtdFieldNodeStyle, type NodeStyle } from './nodeStyle.ts';

/** The shapes of nodes. Constructs of a schema have no data, so they are small shapes with a fixed size. */
type NodeShape = 'root' | 'field' | 'choice' | 'condition' | 'part';

/** The content of a node, with the size that it needs. */
export interface Face extends Size {
  /**
   * Decides which painter draws the node and whether its size is measured or fixed.
   */
  readonly shape: NodeShape;
  readonly name: string;
  /** An example for values of its type: "{ABC}". */
  readonly sample: string;
  /**
   * For a field, this is already cut to half of the widest node, so painting and hit testing can
   * use it as it is.
   */
  readonly type: string;
  readonly keys: string;
  readonly isRequired: boolean;
  /** The lines below the name. */
  readonly details: readonly string[];
  /**
   * Empty for the root and for constructs, which take their colours from the tree's object.
   */
  readonly style: NodeStyle;
}

export interface TreeDisplay {
  readonly displayName: NameKind;
  readonly enableAbbreviationMode: boolean;
  /**
   * Adds up to two lines below the name of a field, which makes the node higher.
   */
  readonly showsDetails: boolean;
}

/**
 * Lengths in the tree's own units, before zooming. Measuring, hit testing and painting all read
 * them, so a change here moves all three together.
 */
export const nodeMeasures = {
  /** The height of the line with the name. */
  lineHeight: 30,
  rootHeight: 36,
  detailHeight: 15,
  padding: 9,
  /** The margin after the type, which leaves room for the button that collapses the node. */
  endPadding: 12,
  gap: 6,
  leastSampleWidth: 34,
  narrowest: 150,
  widest: 380,
} as const;

/**
 * The frame painted for a choice or a part is only 24 high and centred, so a choice keeps 3 free
 * above and below it, and a part keeps 8.
 */
const fixedSizes = {
  choice: { width: 40, height: 30 },
  condition: { width: 40, height: 40 },
  part: { width: 160, height: 40 },
} as const;

/** Replaces texts of nodes for readers who don't edit the tree. */
export type Reword = (branch: Branch, name: string) => string;

interface FaceSource {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly display: TreeDisplay;
  /**
   * Compared by identity, so the reader must later be given this same object for the root.
   */
  readonly root: Branch;
  readonly reword?: Reword;
}

export const createFaceReader = (source: FaceSource): ((branch: Branch) => Face) => {
  const { target, model, display, root, reword } = source;
  const reader = createFieldReader({ target, model, display });
  // Relationships are stored by entity, so the first id of the root's path is looked up even if
  // the tree starts at a nested field. This and the grouping are done once here, not for each
  // node.
  const entity = getItemByPath(model, root.path.slice(0, 1)) ?? root.item;
  const relationships = groupByEntity(model.relationships).get(entity.id) ?? [];

  return (branch) => {
    const { item, definition, ownPath: path, place } = branch;
    // A tree that starts at a nested field has no header: its root goes on below and gets the face
    // of an ordinary field or construct.
    if (branch === root && (path.length === 1 || item.type === 'definitions')) return getRootFace(source);

    const question = { field: item as Field, path, serialNumber: place, entity, relationships };
    const shape = getShape(item);
    const ownName = reader.getName(question);
    // An empty text from reword is kept and hides the name; the own name is used only if there is
    // no reword.
    const name = reword?.(branch, ownName) ?? ownName;
    const sample = getSample(target, definition ?? item);
    // Constructs leave before types, keys and styles are read, so these stay empty and the size
    // doesn't depend on the name.
    if (shape !== 'field') return { ...noTexts, shape, name, sample, ...fixedSizes[shape] };

    // If a reference gives the field its type, an arrow and the name of the definition replace the
    // type itself.
    const reference = findTypingReference(model, branch);
    const typing = reference && findNamedDefinition(model, reference.item, reference.definition);
    // A reference has the type of its definition, but its name, keys and required mark are still
    // read from the item.
    const typed = (definition ?? item) as Field;
    // Each of several types is read separately and joined, as in "string | number". An empty list
    // falls back to the field itself.
    const types = typed.type === 'multiple' && typed.multipleTypes?.length ? typed.multipleTypes : [typed];
    const readType = (field: Field): string => reader.getType({ ...question, field, path: branch.path });
    // For the details, values of the item override those of its definition. The style's context is
    // passed as a function, so it is built only if the target has style entries.
    return measureField({
      shape,
      name,
      sample,
      type: typing ? `→ ${getObjectName(typing, display.displayName)}` : types.map(readType).join(' | '),
      keys: reader.getKeys(question),
      isRequired: item.required === true,
      details: display.showsDetails ? getDetails({ ...definition, ...item }) : [],
      style: getDtdFieldNodeStyle(target, item, () => getDependencyContext({ target, model, path })),
    });
  };
};

const noTexts = { sample: '', type: '', keys: '', isRequired: false, details: [], style: {} } as const;

/**
 * The test for multiple structures comes first and so wins over the item's type. The root is
 * missing here because only the reader can recognize it.
 */
const getShape = (item: TreeItem): Exclude<NodeShape, 'root'> => {
  if (isMultipleStructureField(item)) return 'part';
  if (item.type === 'conditional' || item.type === 'conditionalItem') return 'condition';
  return item.type === 'choice' ? 'choice' : 'field';
};

const getSample = ({ centralPaneConfigJSON }: TargetConfigs, item: TreeItem): string => {
  const { dtdAbbreviation } = centralPaneConfigJSON.collectionLevel;
  const roles = [item.isPatternField ? 'patternfield' : '', isSubschema(item) ? 'subschema' : ''];
  // The order is the priority: being a pattern field or a subschema counts before the type, and
  // the first kind with an abbreviation in the target's configuration is used.
  const kinds = [...roles, typeOf(item), item.type ?? '', item.type === 'document' ? 'root' : ''];
  return kinds.map((kind) => ownValue(dtdAbbreviation, kind)).find(Boolean) ?? (item.type === 'any' ? '{*}' : '');
};

const limits = ['format', 'default', 'enum', 'pattern', 'minLength', 'maxLength', 'minimum', 'maximum'] as const;

/**
 * Returns at most two lines: the description, then all limits in the order of the list above. With
 * minLength 2 and the enum a and b, the second line is "enum: a, b · minLength: 2".
 */
const getDetails = (item: TreeItem): readonly string[] => {
  const values = limits.flatMap((keyword) => {
    // A single value and a list are treated alike, and objects are left out. The test is on the
    // joined text, so 0 and false are still shown.
    const text = [item[keyword] ?? []].flat().filter(isPlain).join(', ');
    return text ? [`${keyword}: ${text}`] : [];
  });
  const lines = [isPlain(item.description) ? String(item.description) : '', values.join(' · ')];
  // Cutting to 200 characters comes first, so a very long description isn't searched as a whole.
  // Line breaks become spaces, since each detail is painted as one line.
  return lines.map((line) => line.slice(0, 200).replaceAll(/\s+/g, ' ').trim()).filter(Boolean);
};

const isPlain = (value: unknown): boolean => ['string', 'number', 'boolean'].includes(typeof value);

/** Returns the distance from the node's left edge to its name. */
export const getNameStart = ({ shape, sample }: Pick<Face, 'shape' | 'sample'>): number => {
  // Samples up to 34 wide take the same room, so the names of such fields all start at 9 + 34 + 6
  // = 49. The root's 30 leaves room for its icon.
  const { padding, gap, leastSampleWidth } = nodeMeasures;
  return shape === 'root' ? 30 : padding + Math.max(leastSampleWidth, ruler.measure(sample, 'type')) + gap;
};

/** Returns the width of the marks after the name: the star of a required field, and its keys. */
export const getMarksWidth = ({ isRequired, keys }: Pick<Face, 'isRequired' | 'keys'>): number =>
  (isRequired ? 8 : 0) + (keys ? nodeMeasures.gap + ruler.measure(keys, 'key') : 0);

const measureField = (texts: Omit<Face, keyof Size>): Face => {
  const { lineHeight, detailHeight, endPadding, gap, narrowest, widest } = nodeMeasures;
  const { name, details } = texts;
  // Without this limit of 190, a long list of types could leave no room for the name.
  const type = ruler.cut(texts.type, 'type', widest / 2);
  const line = ruler.measure(name, 'name') + getMarksWidth(texts) + 3 * gap + ruler.measure(type, 'type');
  const content = Math.max(line, ...details.map((detail) => ruler.measure(detail, 'type')));
  // With a sample of 20, a name of 60, a type of 40 and no marks, the width is 49 + (60 + 18 + 40)
  // + 12 = 179. The last term of the height keeps it even: one detail gives 30 + 15 + 1 = 46, two
  // give 60.
  return {
    ...texts,
    type,
    width: Math.min(widest, Math.max(narrowest, Math.ceil(getNameStart(texts) + content + endPadding))),
    height: lineHeight + details.length * detailHeight + (details.length % 2),
  };
};

/**
 * Unlike a field, the root has no least width. If the widest size limits it, the name is cut when
 * it is painted.
 */
const getRootFace = (source: FaceSource): Face => {
  const { rootHeight, endPadding, gap, widest } = nodeMeasures;
  const face = { ...noTexts, shape: 'root', name: getRootName(source), type: getRootType(source) } as const;
  const content = ruler.measure(face.name, 'title') + 3 * gap + ruler.measure(face.type, 'type');
  return { ...face, width: Math.min(widest, Math.ceil(getNameStart(face) + content + endPadding)), height: rootHeight };
};

const getRootName = ({ target, model, display, root: { item, category, ownPath } }: FaceSource): string => {
  if (category !== 'definitions') return getObjectName(item, display.displayName);
  if (item.id === model.externalDefinitions?.id)
    return getTargetText(target, 'CENTRAL_PANE___TAB_EXTERNAL_DEFINITIONS');
  // An own path that starts with the model's id means the definitions of the model; otherwise the
  // block belongs to an entity.
  return ownPath[0] === model.id
    ? getTargetText(target, 'DEFINITIONS___MODEL_DEFINITION_ROOT_ELEMENT_NAME')
    : getTargetText(target, 'COLLECTION_SCHEMA_DEFINITION_NAME');
};

/**
 * Entities without a type, and categories not handled here, get an empty text, so no type is
 * painted.
 */
const getRootType = ({ target, root: { item, category } }: FaceSource): string => {
  const ofEntities = findText(target, 'COLLECTION_SCHEMA_ROOT_TYPE') ?? 'document';
  if (category === 'definitions') return getTargetText(target, 'COLLECTION_SCHEMA_DEFINITION_TYPE');
  if (category === 'graphConnection') return findText(target, 'GRAPH_RELATIONSHIP_ROOT_TYPE') ?? ofEntities;
  if (!item.type || (category !== 'collection' && category !== 'nestedCollection')) return '';
  return item.type === 'array' ? 'array' : ofEntities;
};
