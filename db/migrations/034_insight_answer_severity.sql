-- An answer does not hold for a card that has become more urgent since. Null for the answers given before this was kept.

ALTER TABLE insight_dismissal ADD COLUMN severity TEXT CHECK (severity IN ('high', 'medium', 'low'));
