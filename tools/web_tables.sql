-- Tables that the web shop, the administration tool and the ranking share with the game.
-- They must exist before the server starts; it creates all others itself.

CREATE TABLE IF NOT EXISTS pending_rewards (
  id BIGINT NOT NULL AUTO_INCREMENT PRIMARY KEY,
  player_id INT NOT NULL,
  sku VARCHAR(64) NOT NULL,
  reward_type VARCHAR(32) NOT NULL,  -- 'pearls', 'flares' or 'premium_days'
  reward_amount INT NOT NULL,
  source_invoice_id VARCHAR(128) NOT NULL,
  consumed TINYINT NOT NULL DEFAULT 0,
  consumed_at DATETIME NULL,
  INDEX idx_consumed (consumed, id)
) ENGINE=InnoDB DEFAULT CHARSET=utf8mb4;

CREATE TABLE IF NOT EXISTS admin_suspicions (
  id BIGINT NOT NULL AUTO_INCREMENT PRIMARY KEY,
  player_id INT NOT NULL,
  username VARCHAR(32) NULL,
  kind VARCHAR(32) NOT NULL,
  currency VARCHAR(16) NOT NULL,
  amount_delta BIGINT NOT NULL,
  seconds_elapsed INT NOT NULL,
  rate_per_second DECIMAL(20,4) NOT NULL,
  current_amount BIGINT NOT NULL,
  details TEXT NULL,
  created_at DATETIME NOT NULL,
  INDEX idx_created (created_at)
) ENGINE=InnoDB DEFAULT CHARSET=utf8mb4;

CREATE TABLE IF NOT EXISTS bp_kill_log (
  killer_id INT NOT NULL,
  victim_id INT NOT NULL,
  killed_at DATETIME NOT NULL,
  INDEX idx_pair (killer_id, victim_id, killed_at),
  INDEX idx_killed (killed_at)
) ENGINE=InnoDB DEFAULT CHARSET=utf8mb4;
