import { memoizeFew, memoizeWith } from '../../common/memoize.ts';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import { omit } from '../../model/objects.ts';
import { relationshipLinkKeys } from '../../model/propertyRoles.ts';
import { publishedAs } from '../../modelling/items/publishedItems.ts';

type Descriptors = ReadonlyMap<string, PropertyDescriptor>;

/** What is compared of items of a category, by keyword: what the target describes, and what gives items their shape. */
export const getComparedProperties = memoizeWith((target: TargetConfigs, ignoresNegligible: boolean) =>
  memoizeFew((category: ItemCategory): Descriptors => {
    // Fields may change their type, so those of all types count.
    const types = category === 'field' ? Object.keys(target.fieldConfiguration.structure) : [''];
    const described = types.flatMap((type) =>
      getConfigStructureByItemAndCategory({ target, category, item: { type } }),
    );
    const passedOver = new Set([
      publishedAs,
      ...(comparedElsewhere[category] ?? []),
      ...(ignoresNegligible ? negligibleProperties : []),
    ]);
    const descriptors = new Map<string, PropertyDescriptor>();
    for (const descriptor of gatherBlocks([...described, ...(undescribed[category] ?? [])])) {
      const { fieldKeyword = '' } = descriptor;
      if (fieldKeyword && !passedOver.has(fieldKeyword) && !descriptors.has(fieldKeyword)) {
        descriptors.set(fieldKeyword, descriptor);
      }
    }
    return descriptors;
  }),
);

/**
 * Some properties stand in a record of their item, as those of a collation do. They are compared as the block that they
 * are. In the rows of a list, the same may just name the list.
 */
export const gatherBlocks = memoizeWith(
  (descriptors: readonly PropertyDescriptor[], list?: string): readonly PropertyDescriptor[] => {
    const isInBlock = ({ parentObject }: PropertyDescriptor): boolean => Boolean(parentObject) && parentObject !== list;
    const blocks = Map.groupBy(descriptors.filter(isInBlock), ({ parentObject }) => parentObject);
    const own = descriptors.filter((each) => !isInBlock(each));
    const known = new Set(own.map(({ fieldKeyword }) => fieldKeyword));
    return [
      ...own,
      ...[...blocks].flatMap(([fieldKeyword, members]) =>
        fieldKeyword && !known.has(fieldKeyword)
          ? [{ fieldKeyword, fieldType: 'block', structure: members.map((each) => omit(each, ['parentObject'])) }]
          : [],
      ),
    ];
  },
);

/** Properties that describe a model to people, or make up data. They change nothing in a database. */
const negligibleProperties: ReadonlySet<string> = new Set([
  'comments',
  'author',
  'version',
  'color',
  'backgroundColor',
  'fontStyle',
  'fontColor',
  'fontSize',
  'border',
  'borderColor',
  'layer',
  'autoHeight',
  'autoWidth',
  'quorvelanStyles',
  'assetUrl',
  'sample',
  'examples',
  'fakerFunction',
  'sources',
  'isLineageEnabled',
  'lineageDescription',
  'lineageTransformation',
  'refDescription',
]);

const ofReferences = ['$ref', 'refType'];

/**
 * Properties that have rows of their own, follow from other items, or tell where a reference leads, which is one
 * difference.
 */
const comparedElsewhere: Readonly<Partial<Record<ItemCategory, readonly string[]>>> = {
  // Both models have the same target, and with it the same vendor.
  model: ['vodaravoModelPaths', 'dbVendor'],
  bucket: ofReferences,
  collection: [...ofReferences, 'bucketId', 'childCollection'],
  view: [...ofReferences, 'bucketId'],
  field: [...ofReferences, ...relationshipLinkKeys, 'relationshipName', 'cardinality'],
  decorativeSymbol: ofReferences,
};

const undescribed: Readonly<Partial<Record<ItemCategory, readonly PropertyDescriptor[]>>> = {
  collection: [
    { fieldKeyword: 'parentCollection', fieldType: 'selecthashed' },
    { fieldKeyword: 'parentCollections', fieldType: 'multiselect' },
  ],
  view: [{ fieldKeyword: 'viewOn', fieldType: 'selecthashed' }],
  field: [
    { fieldKeyword: 'type', fieldType: 'select' },
    { fieldKeyword: 'childType', fieldType: 'select' },
    { fieldKeyword: 'isPatternField', fieldType: 'checkbox' },
    // What a view computes or looks up for the field. Its own pipeline is made of these.
    { fieldName: 'Expression', fieldKeyword: 'pipeline', fieldType: 'text' },
    { fieldName: 'Pipeline stage', fieldKeyword: 'stage', fieldType: 'text' },
  ],
};
