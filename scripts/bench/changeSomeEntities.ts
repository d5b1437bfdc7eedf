import type { Document } from '../../model/document.ts';

/** Every tenth entity gets another name, a description in one field, and loses its last field. */
export const changeSomeEntities = ({ model, layout }: Document): Document => ({
  layout,
  model: {
    ...model,
    collections: model.collections?.map((entity, index) =>
      index % 10 > 0
        ? entity
        : {
            ...entity,
            collectionName: `new_${entity.collectionName}`,
            properties: entity.properties
              ?.slice(0, -1)
              .map((field, place) => (place === 3 ? { ...field, description: 'new' } : field)),
          },
    ),
  },
});
