/*
 * Offers two scopes as radio buttons and works out which one to begin with. Both the list and the
 * initial choice ask hasCoupledNames, so a model without coupled names starts with 'entire_model'
 * while the other scope is disabled.
 */
import { getText } from '../../config/texts/getText.ts';
import type { NamingScope } from '../../modelling/names/conventions/applyToModel.ts';
import { hasCoupledNames } from '../../modelling/names/hasCoupledNames.ts';
import { useWindowState } from '../frame/hooks.tsx';
import { RadioGroup } from '../look/Radio.tsx';
import type { WindowState } from '../store/state.ts';
import { scopeTexts } from './namingTexts.ts';

/**
 * The choice is held by whoever draws this; here it is only passed on to the radio group.
 */
interface ScopeChoiceProps {
  readonly value: NamingScope['applyTo'];
  readonly onChange: (value: NamingScope['applyTo']) => void;
  readonly isFocused?: boolean;
}

/** Which names of the open model the conventions are for. */
export const ScopeChoice = (props: ScopeChoiceProps) => {
  const hasCoupled = useWindowState(({ mainModel }) => hasCoupledNames(mainModel));
  // The label itself says why this scope can't be chosen.
  const coupledNames = (
    <>
      {scopeTexts.coupled_names}
      {!hasCoupled && <span className="push">{getText('NAMING___NONE_COUPLED')}</span>}
    </>
  );
  return (
    <RadioGroup
      choices={[
        ['coupled_names', coupledNames, !hasCoupled],
        ['entire_model', scopeTexts.entire_model],
      ]}
      {...props}
    />
  );
};

/** What is chosen before the person does. */
export const getUsualScope = ({ mainModel }: WindowState): NamingScope['applyTo'] =>
  hasCoupledNames(mainModel) ? 'coupled_names' : 'entire_model';
