"""
Builds the Word file of an edited paper: build-paper.py SKILL_FOLDER WORK_FOLDER OUTPUT.docx [EARLIER.docx], its
specification on the input. A paper with a header or footer of its own is built on its earlier file, which has them.
"""
import json
import os
import re
import sys

skill, folder, output, *earlier = sys.argv[1:]
sys.path.insert(0, skill)
from letter import with_lines  # noqa: E402
from make_docx import build, save  # noqa: E402
from structure import to_blocks  # noqa: E402

spec = json.load(sys.stdin)
record = spec.pop("court_record", None)
if record:
    # The builder reads a court's rules from the matter's folder.
    os.environ["HOME"] = folder
    formats = os.path.join(folder, ".tolvo", "court-formats")
    os.makedirs(formats, exist_ok=True)
    with open(os.path.join(formats, f"{os.path.basename(record['id'])}.json"), "w", encoding="utf-8") as file:
        json.dump(record, file)
spec["blocks"] = to_blocks(spec.pop("sections")) or [{"type": "paragraph", "text": ""}]
if spec.pop("letter", False):
    spec["blocks"] = list(with_lines(spec["blocks"]))
# Whoever sends a paper's structure could name a file of another matter here, whose notes would come back in the paper.
spec.pop("letterhead", None)
if spec.pop("stationery", None) is not None:
    spec["letterhead"] = {"template": earlier[0], "is_filled": True}
for block in spec["blocks"]:
    if block["type"] == "signature":
        # The builder counts the words anew and says so again.
        block["lines"] = [line for line in block["lines"] if not re.match(r"Word limit: |Words in this filing: ", line)]
save(output, build(spec))
