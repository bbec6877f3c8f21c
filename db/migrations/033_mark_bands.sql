-- pellwick: destructive reviewed #41
-- The percent of a 3 or a 2 fell into the band below it, so a child with only 3s went home with a 2. Scales as the
-- program made them get the right bands; closed years keep the marks that went home.

UPDATE scale_band SET min_percent = CASE min_percent WHEN 8000 THEN 7500 ELSE 5000 END
WHERE min_percent IN (8000, 7000) AND scale_id IN (
  SELECT scale.id FROM display_scale AS scale
  JOIN subject ON subject.id = scale.subject_id
  JOIN section ON section.id = subject.section_id
  JOIN school_year ON school_year.id = section.year_id
  WHERE scale.kind = 'mark' AND school_year.status = 'active'
    AND (SELECT group_concat(label || ' ' || min_percent || ' ' || points, ', ' ORDER BY sort)
         FROM scale_band AS band WHERE band.scale_id = scale.id)
      IN ('4 9000 400, 3 8000 300, 2 7000 200, 1 0 100', 'E 9000 400, S 8000 300, N 7000 200, U 0 100')
);
