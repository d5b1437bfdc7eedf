import type { ModalForm } from '../../target.ts';

/**
 * Asks for a "$lookup" stage of a view's pipeline: the documents to join, the fields for that, and the name of the
 * result.
 */
export const mongoDbLookupForm: ModalForm = {
  modalName: 'Lookup',
  structure: [
    { fieldName: 'MODAL_WINDOW__ADD_LOOKUP', fieldKeyword: 'title', fieldType: 'title', changeAction: '' },
    {
      fieldName: 'localField',
      fieldKeyword: 'localField',
      fieldType: 'detailshashed',
      template: 'collectiontree',
      changeAction: 'renameCollection',
      dataToLoad: 'viewOn',
      returnValue: true,
      modalName: 'Choose localField',
    },
    {
      fieldName: 'from',
      fieldKeyword: 'fromCollection',
      fieldType: 'selecthashed',
      template: 'entities',
      changeAction: 'renameCollection',
      options: [],
      exclude: 'viewOn',
    },
    {
      fieldName: 'foreignField',
      fieldKeyword: 'foreignField',
      fieldType: 'detailshashed',
      template: 'collectiontree',
      changeAction: 'renameCollection',
      dataToLoad: 'fromCollection',
      returnValue: true,
      modalName: 'Choose foreignField',
    },
    { fieldName: 'as', fieldKeyword: 'as', fieldType: 'text', changeAction: 'renameCollection' },
  ],
};
