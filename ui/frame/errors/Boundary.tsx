import { Component, type ReactNode } from 'react';
import { getText } from '../../../config/texts/getText.ts';
import { Icon } from '../../look/Icon.tsx';

interface BoundaryProps {
  readonly onError: (error: unknown) => void;
  readonly children: ReactNode;
}

/** A pane that can't be drawn leaves the others alone: the person can still save, or undo what broke it. */
export class Boundary extends Component<BoundaryProps, { readonly error?: Error }> {
  override state: { readonly error?: Error } = {};

  static getDerivedStateFromError(error: Error) {
    return { error };
  }

  override componentDidCatch(error: Error) {
    this.props.onError(error);
  }

  override render() {
    const { error } = this.state;
    if (!error) return this.props.children;
    return (
      <div className="placeholder">
        <Icon name="circleX" className="icon error" />
        <p>{error.message}</p>
        <button type="button" className="button" onClick={() => this.setState({ error: undefined })}>
          {getText('MODAL_WINDOW___TRY_AGAIN')}
        </button>
      </div>
    );
  }
}
