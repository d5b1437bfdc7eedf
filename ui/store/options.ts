import { createSlice } from './slice.ts';

/** What a person chose for all models. Only what editing reads so far: the options' own window brings the rest. */
export interface OptionsState {
  readonly general: {
    readonly defaultAttributeCountWhenCreateEntity: number;
    readonly defaultEntityCountWhenCreateContainer: number;
    readonly graphDBNodeDefaultColor?: string;
    readonly graphDBNodeDefaultSize?: number;
    readonly hideModelViews: boolean;
  };
  readonly namingConvention: {
    /** Which of an item's two names the window shows. */
    readonly displayName: 'business' | 'technical';
    /** Which name of a new item follows the other. */
    readonly nameCoupling: 'no' | 'businessToTechnical' | 'technicalToBusiness';
  };
}

const defaultOptions: OptionsState = {
  general: {
    defaultAttributeCountWhenCreateEntity: 0,
    defaultEntityCountWhenCreateContainer: 0,
    hideModelViews: false,
  },
  namingConvention: { displayName: 'business', nameCoupling: 'no' },
};

export const options = createSlice(defaultOptions, {
  optionsChanged: (_, changed: OptionsState) => changed,
});

export const { optionsChanged } = options.actions;
