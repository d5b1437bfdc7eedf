/*
 * Pairs the values of name coupling and of the conversion's scope with their texts, which are
 * looked up once, when the module is loaded.
 */
import { getText } from '../../config/texts/getText.ts';

export const couplingTexts = {
  no: getText('MODAL_WINDOW___OPTIONS_NAME_COUPLING_NO_OPTION'),
  businessToTechnical: getText('MODAL_WINDOW___OPTIONS_NAME_COUPLING_BUSINESS_TO_TECHNICAL_OPTION'),
  technicalToBusiness: getText('MODAL_WINDOW___OPTIONS_NAME_COUPLING_TECHNICAL_TO_BUSINESS_OPTION'),
};

export const scopeTexts = {
  coupled_names: getText('MODAL_WINDOW___OPTIONS_COUPLED_NAMES_ONLY'),
  entire_model: getText('MODAL_WINDOW___OPTIONS_TO_ENTIRE_MODEL'),
};
