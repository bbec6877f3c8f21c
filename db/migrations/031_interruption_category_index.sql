-- Each category is listed with the number of its entries, over all years.

CREATE INDEX idx_interruption_category ON interruption (category_id) WHERE voided_at IS NULL;
