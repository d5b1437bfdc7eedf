import { memoizeByTarget } from '../memoizeByTarget.ts';
import type { ModalForm, TargetConfigs } from '../target.ts';
import { localizeDescriptors } from './localize.ts';

/** The forms that a target shows in windows of their own, by name. */
export const getModalForms = memoizeByTarget(
  (target: Pick<TargetConfigs, 'enDbJson' | 'modalConfigJSON'>): Readonly<Record<string, ModalForm>> =>
    Object.fromEntries(
      Object.entries(target.modalConfigJSON ?? {}).map(([name, form]) => [
        name,
        { ...form, structure: localizeDescriptors(target, form.structure) },
      ]),
    ),
);
