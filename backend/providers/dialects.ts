/** Where providers differ in the protocol that they otherwise share. */
type Dialect = {
  max_tokens_field: 'max_tokens' | 'max_completion_tokens';
  takes_temperature: boolean;
  takes_response_format: boolean;
  /** Whether a stream reports its token counts only when asked. */
  takes_stream_options: boolean;
  takes_dimensions: boolean;
};

const COMMON: Dialect = {
  max_tokens_field: 'max_tokens',
  takes_temperature: true,
  takes_response_format: true,
  takes_stream_options: true,
  takes_dimensions: true,
};

const DIFFERENCES: Record<string, Partial<Dialect>> = {
  // Refuses fields that it doesn't know. Its embeddings model has the right length anyway.
  mistral: { takes_stream_options: false, takes_dimensions: false },
  // Its reasoning models refuse `max_tokens` and any temperature but their own.
  openai: { max_tokens_field: 'max_completion_tokens', takes_temperature: false },
  anthropic: { takes_response_format: false },
};

export const dialect_of = (provider: string): Dialect => ({ ...COMMON, ...DIFFERENCES[provider] });
