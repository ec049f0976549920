-- Published prices for a million tokens, stored in euros. Newer prices go into a new migration.
-- Mistral: its own documentation; the "latest" names move from model to model.
-- EUrouter: the cheapest route of its catalogue, as listed by models.dev.
-- TensorX: as listed by models.dev, without a date; it carries that of the exchange rate.
-- The exchange rate is the European Central Bank's of 2026-11-26.
insert into ai_pricing_grid (provider, model, prompt_per_1m, completion_per_1m, verifie_le)
select provider, model, round(prompt / rate, 4), round(completion / rate, 4), published::date
from (values
  ('mistral', 'mistral-large-latest', 0.44, 1.30, 'EUR', '2026-08-21'),
  ('mistral', 'mistral-medium-latest', 1.25, 6.40, 'EUR', '2026-08-21'),
  ('mistral', 'mistral-small-latest', 0.12, 0.50, 'EUR', '2026-08-21'),
  ('mistral', 'mistral-embed', 0.10, 0.00, 'EUR', '2026-08-21'),
  ('eurouter', 'deepseek-v4-flash-0731', 0.10, 0.25, 'EUR', '2026-11-26'),
  ('eurouter', 'deepseek-v4-pro', 1.75, 3.50, 'USD', '2026-11-26'),
  ('eurouter', 'nemotron-3-nano-30b-a3b', 1.00, 3.00, 'EUR', '2026-11-26'),
  ('eurouter', 'nemotron-3-super-120b-a12b', 0.32, 0.69, 'EUR', '2026-11-26'),
  ('eurouter', 'qwen3.5-122b-a10b', 0.50, 3.50, 'USD', '2026-11-26'),
  ('eurouter', 'qwen3.6-35b', 0.10, 0.95, 'USD', '2026-11-26'),
  ('eurouter', 'glm-5', 1.00, 3.20, 'USD', '2026-11-26'),
  ('eurouter', 'kimi-k3', 3.30, 16.50, 'EUR', '2026-11-26'),
  ('eurouter', 'minimax-m3', 0.40, 2.00, 'USD', '2026-11-26'),
  ('eurouter', 'gpt-oss-120b', 0.08, 0.40, 'EUR', '2026-11-26'),
  ('eurouter', 'llama-3.3-70b-instruct', 0.71, 0.71, 'USD', '2026-11-26'),
  ('eurouter', 'gemma-4', 0.10, 0.30, 'EUR', '2026-11-26'),
  ('tensorx', 'deepseek/deepseek-v4.1-flash', 0.50, 1.50, 'USD', '2026-11-26')
) as price (provider, model, prompt, completion, currency, published)
join (values ('EUR', 1), ('USD', 1.0975)) as euro (currency, rate) using (currency);
