import type { KeyboardEvent } from 'react';

/**
 * Lets a text field send what it belongs to, as in a form. For secrets that are not to stand in one: browsers offer to
 * save what a form sends.
 */
export const onEnter = (send: () => void) => (event: KeyboardEvent) => {
  // In the middle of a word, the key only ends that.
  if (event.key === 'Enter' && !event.nativeEvent.isComposing) send();
};
