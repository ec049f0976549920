import { Fragment, isValidElement, type ReactNode } from 'react';

/** Whether a node would show anything, so that its container can be left out when it would stay empty. */
export function has_renderable_content(node: ReactNode): boolean {
  if (node === null || node === undefined || typeof node === 'boolean' || node === '') return false;
  if (Array.isArray(node)) return node.some(has_renderable_content);
  if (isValidElement<{ children?: ReactNode }>(node) && node.type === Fragment) {
    return has_renderable_content(node.props.children);
  }
  return true;
}
