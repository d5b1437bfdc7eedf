import type { ReactNode } from 'react';
import { Icon } from './Icon.tsx';

/** What is wrong with what a person has just entered, below it. */
export const ErrorLine = ({ children }: { readonly children: ReactNode }) => (
  <p className="message" role="alert">
    <Icon name="circleX" />
    {children}
  </p>
);
