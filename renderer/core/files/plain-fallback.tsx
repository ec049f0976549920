import { Component, type ReactNode } from 'react';

type PlainFallbackProps = { text: string; children: ReactNode };
type PlainFallbackState = { text: string; failed: boolean };

/** Shows a text as it is when formatting it fails: thousands of nested marks overflow the parser's stack. */
export class PlainFallback extends Component<PlainFallbackProps, PlainFallbackState> {
  override state = { text: this.props.text, failed: false };

  static getDerivedStateFromProps({ text }: PlainFallbackProps, state: PlainFallbackState) {
    return text === state.text ? null : { text, failed: false };
  }

  static getDerivedStateFromError() {
    return { failed: true };
  }

  override render(): ReactNode {
    return this.state.failed ? <p className="whitespace-pre-wrap">{this.props.text}</p> : this.props.children;
  }
}
